// qmltypes VIEWS FOLDER: writes a QML module into FOLDER for each that the desktop program registers at its
// start, so that qmllint and editors know our types. VIEWS is the folder of the QML sources.
#include <QDir>
#include <QMap>
#include <QTemporaryDir>
#include <cstdio>

#include <private/qqmlmetatype_p.h>

#include "desktop/app/program.h"
#include "foundation/files.h"
#include "foundation/log.h"
#include "qmltypes/type_description.h"

namespace {

// What is written for one module: the classes go into types.qmltypes, the singletons that are QML
// files into qmldir.
struct Module {
    QList<NamedType> classes;
    QMap<QString, QString> singletonFiles;  ///< By name.
};

/// The program that is made here must leave the user's settings and cameras alone.
void liveIn(const QTemporaryDir& folder) {
    for (const char* name :
         {"HOME", "XDG_DATA_HOME", "XDG_CONFIG_HOME", "XDG_CACHE_HOME", "XDG_RUNTIME_DIR", "SIMULATED_PC"})
        qputenv(name, folder.path().toLocal8Bit());
    qputenv("QT_QPA_PLATFORM", "offscreen");
}

// Reads Qt's registry of types, which holds the program's own only once the program has been made.
// Qt's modules and types without a name in QML are left out.
QMap<QString, Module> ownModules(QQmlEngine& engine, const QDir& views) {
    QMap<QString, Module> modules;
    for (const QQmlType& type : QQmlMetaType::qmlAllTypes()) {
        const QString name = type.module();
        if (name.isEmpty() || name == "QML" || name.startsWith("Qt") || type.elementName().isEmpty())
            continue;
        // Such a singleton is registered by address, of which only the file name counts:
        // "qrc:/a/KorUI.qml" becomes "singletons/KorUI.qml" below `views`.
        if (type.isCompositeSingleton()) {
            modules[name].singletonFiles[type.elementName()] =
                views.absoluteFilePath("singletons/" + type.sourceUrl().fileName());
            continue;
        }
        // An instance tells its real class, which may be derived from the registered one; without
        // an instance the registered class has to do.
        const QObject* const instance =
            type.isSingleton() ? engine.singletonInstance<QObject*>(type.index()) : nullptr;
        modules[name].classes += {.module = name,
                                  .name = type.elementName(),
                                  .meta = instance ? instance->metaObject() : type.baseMetaObject(),
                                  .singleton = type.isSingleton(),
                                  .creatable = type.isCreatable()};
    }
    return modules;
}

// False as soon as one file can't be written; the second isn't tried after the first has failed.
// The paths in qmldir are relative to the module's folder.
bool write(const QString& name, const Module& module, const QDir& folder) {
    QString list = "module " + name + "\ntypeinfo types.qmltypes\ndepends QtQuick auto\n";
    for (const auto& [type, file] : module.singletonFiles.asKeyValueRange())
        list += "singleton " + type + " 1.0 " + folder.relativeFilePath(file) + "\n";
    return files::replace(folder.filesystemPath() / "qmldir", list.toStdString()) &&
           files::replace(folder.filesystemPath() / "types.qmltypes",
                          describeTypes(module.classes).toStdString());
}

}  // namespace

int main(int argc, char** argv) {
    if (argc != 3) {
        std::fputs("usage: qmltypes VIEWS FOLDER\n", stderr);
        return 2;
    }
    qelog::SetLowestLevel(qelog::Level::Error);
    const QTemporaryDir scratch;
    // Must come before the application is made, since Qt chooses its platform then. `scratch` is
    // declared before application and program, so its folder is deleted after they are gone.
    liveIn(scratch);
    Webcam::WebcamApplication application(argc, argv);
    Webcam::AppSettings settings;
    Webcam::Program program(application, settings);
    const QDir folder(argv[2]);
    const auto modules = ownModules(program.engine, QDir(argv[1]));
    for (const auto& [name, module] : modules.asKeyValueRange()) {
        // A dot in a module's name starts a new folder, as QML imports look it up: "Korva.ts" goes
        // into "Korva/ts".
        if (!write(name, module, QDir(folder.absoluteFilePath(QString(name).replace('.', '/'))))) return 1;
    }
    return 0;
}
