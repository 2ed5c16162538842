#pragma once

#include <QList>
#include <QString>

struct QMetaObject;

/// A class under the name by which QML knows it.
struct NamedType {
    QString module;
    QString name;
    const QMetaObject* meta = nullptr;
    bool singleton = false;
    bool creatable = false;
};

/// The text of a .qmltypes file with these classes, their bases, and the classes that their members lead to.
QString describeTypes(const QList<NamedType>& types);
