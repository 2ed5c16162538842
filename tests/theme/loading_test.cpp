#include <QDirIterator>
#include <QQmlComponent>
#include <QQmlEngine>

#include <gmock/gmock.h>

#include "theme/scene.h"

namespace {

QStringList controls() {
    QStringList files;
    for (const char* folder : {":/qml/qml/custom", ":/qml/qml/def"}) {
        QDirIterator entries(folder, {"*.qml"});
        while (entries.hasNext())
            files << entries.next();
    }
    files.removeIf([](const QString& file) {  // Reached by name, and tried by every other file.
        return file.endsWith("KorUI.qml") || file.endsWith("KorIcon.qml") ||
               file.endsWith("CustomTranslation.qml") || file.endsWith("Views.qml");
    });
    files.removeOne(":/qml/qml/def/DefVirCamPop.qml");  // It needs the program; the window's tests open it.
    return files;
}

}  // namespace

TEST(Controls, EachLoadsWithoutAWarning) {
    const QStringList files = controls();
    ASSERT_GT(files.size(), 30);
    for (const QString& file : files) {
        Scene scene;
        QObject* const root = scene.load("import QtQuick\nItem {}");
        QQmlComponent component(&scene.engine(), QUrl("qrc" + file));
        const std::unique_ptr<QObject> object(component.create());
        EXPECT_TRUE(object) << component.errorString().toStdString();
        if (!object) continue;
        object->setProperty("parent", QVariant::fromValue(root));
        // Pop-ups make most of themselves only when they open.
        if (object->metaObject()->indexOfMethod("open()") >= 0)
            QMetaObject::invokeMethod(object.get(), "open");
        QTest::qWait(20);
        EXPECT_THAT(scene.warnings(), testing::IsEmpty()) << file.toStdString();
    }
}
