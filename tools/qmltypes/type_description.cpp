/*
 * Turns classes into the text of a qmltypes file by reading their meta objects. The work list
 * starts with the named types and grows while it is worked off: base classes and the object types
 * of properties, results and parameters are added as they come up. So the classes that the text
 * refers to are described too, apart from those that isQtQuicks() leaves to Qt.
 */
#include "qmltypes/type_description.h"

#include <QMetaEnum>
#include <QMetaMethod>
#include <QMetaProperty>
#include <QStringList>

namespace {

QString quoted(const QString& text) {
    return '"' + text + '"';
}

/// Qt's own modules describe these.
bool isQtQuicks(const QMetaObject& meta) {
    const QByteArray name = meta.className();
    return name == "QObject" || name == "QWindow" || name.startsWith("QQuick") || name.startsWith("QQml");
}

class Description {
public:
    // Keeps a reference to the list, which must outlive this object.
    explicit Description(const QList<NamedType>& types) : named_(types) {
        for (const NamedType& type : types)
            need(type.meta);
    }

    QString text() {
        QString text = "import QtQuick.tooling 1.2\nModule {\n";
        // Goes by index and asks for the size each time, because an iterator wouldn't survive the
        // growth of the list.
        for (qsizetype at = 0; at < classes_.size(); ++at)  // Describing a class may add others.
            text += "Component {\n" + component(*classes_[at]).join('\n') + "\n}\n";
        return text + "}\n";
    }

private:
    void need(const QMetaObject* meta) {
        // The check for a known class lets the work end when two classes refer to each other.
        if (!isQtQuicks(*meta) && !classes_.contains(meta)) classes_ += meta;
    }

    QStringList component(const QMetaObject& meta) {
        QStringList lines{"name: " + quoted(meta.className()), "accessSemantics: \"reference\""};
        if (const QMetaObject* base = meta.superClass()) {
            need(base);
            lines += "prototype: " + quoted(base->className());
        }
        lines += exports(meta);
        // The offsets skip inherited members; a reader finds these through the prototype.
        for (int at = meta.enumeratorOffset(); at < meta.enumeratorCount(); ++at)
            lines += enumeration(meta.enumerator(at));
        for (int at = meta.propertyOffset(); at < meta.propertyCount(); ++at)
            lines += property(meta.property(at));
        for (int at = meta.methodOffset(); at < meta.methodCount(); ++at)
            lines += method(meta.method(at));
        return lines;
    }

    // A class may be registered under several names, and the lines are rebuilt with each, so the
    // last round holds them all: "M/A" and "M/B" give two exports and two revisions. The two flags
    // are those of the last name. A class without a name, known only as a base or a member's type,
    // gets no lines.
    QStringList exports(const QMetaObject& meta) const {
        QStringList names;
        QStringList revisions;
        QStringList lines;
        for (const NamedType& type : named_) {
            if (type.meta != &meta) continue;
            names += quoted(type.module + "/" + type.name + " 1.0");
            revisions += "256";
            lines = {QString("isSingleton: ") + (type.singleton ? "true" : "false"),
                     QString("isCreatable: ") + (type.creatable ? "true" : "false"),
                     "exports: [" + names.join(", ") + "]",
                     "exportMetaObjectRevisions: [" + revisions.join(", ") + "]"};
        }
        return lines;
    }

    static QString enumeration(const QMetaEnum& values) {
        QStringList keys;
        for (int at = 0; at < values.keyCount(); ++at)
            keys += quoted(values.key(at));
        return "Enum { name: " + quoted(values.name()) + "; values: [" + keys.join(", ") + "] }";
    }

    QString property(const QMetaProperty& property) {
        QString text = "Property { name: " + quoted(property.name()) + "; " + typeOf(property.metaType());
        if (property.hasNotifySignal()) text += "; notify: " + quoted(property.notifySignal().name());
        return text + (property.isWritable() ? " }" : "; isReadonly: true }");
    }

    QString method(const QMetaMethod& method) {
        // A private method leaves just an empty line in the text.
        if (method.access() == QMetaMethod::Private) return {};
        QString text = method.methodType() == QMetaMethod::Signal ? "Signal" : "Method";
        text += " { name: " + quoted(method.name());
        // A result of type void is shown by leaving the type out.
        if (method.returnType() != QMetaType::Void) text += "; " + typeOf(method.returnMetaType());
        for (int at = 0; at < method.parameterCount(); ++at) {
            text += "\nParameter { name: " + quoted(method.parameterNames()[at]) + "; " +
                    typeOf(method.parameterMetaType(at)) + " }";
        }
        return text + " }";
    }

    /// What the linter has no name for counts as any value.
    QString typeOf(QMetaType type) {
        static const QList<QByteArray> known{"bool",   "int",     "double", "QString", "QUrl",  "QColor",
                                             "QPoint", "QPointF", "QSize",  "QSizeF",  "QRect", "QRectF"};
        // A plain QObject* names no class of its own, so it goes on to the last line and counts as
        // QVariant, as a QStringList does.
        if (type.flags() & QMetaType::PointerToQObject && type.metaObject() != &QObject::staticMetaObject) {
            need(type.metaObject());
            return "type: " + quoted(type.metaObject()->className()) + "; isPointer: true";
        }
        if (type.flags() & QMetaType::IsEnumeration) return "type: \"int\"";
        return "type: " + quoted(known.contains(type.name()) ? type.name() : "QVariant");
    }

    const QList<NamedType>& named_;
    QList<const QMetaObject*> classes_;
};

}  // namespace

QString describeTypes(const QList<NamedType>& types) {
    return Description(types).text();
}
