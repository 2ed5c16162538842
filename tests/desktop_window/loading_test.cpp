/*
 * Starts the whole program once without and once with a simulated camera and checks that its QML
 * loads and its pop-ups open. The pop-ups of the running program are shown and closed first; then
 * the QML files in its resources, singletons aside, are compiled in the program's own engine, and
 * those that can stand alone are created inside the main window. A second test looks at the lazy
 * pop-ups before anything opens them.
 */
#include <QDirIterator>
#include <QQmlComponent>
#include <QQmlContext>

#include "support/running_program.h"

namespace {

QString sourceOf(const QString& file) {
    QFile source(file);
    // A file that can't be opened gives an empty string, in which callers find none of their
    // markers.
    return source.open(QIODevice::ReadOnly) ? source.readAll() : QString();
}

/// The root and the features run already, and a view that needs something from its user is made by that.
bool standsAlone(const QString& file) {
    // A newline and exactly four spaces match a property of the root object; one of a nested
    // object is indented deeper and doesn't count.
    return !file.endsWith("/webcam.qml") && !file.contains("/features/") &&
           !sourceOf(file).contains("\n    required property");
}

void makeAndShow(RunningProgram& app, QQmlComponent& component) {
    // Creation is split in two so that the view has its parent before completeCreate finishes its
    // bindings and completion handlers. The caller owns the object, so the unique_ptr destroys it
    // on return.
    const std::unique_ptr<QObject> view(component.beginCreate(qmlContext(&app.window())));
    ASSERT_TRUE(view) << component.errorString().toStdString();
    view->setProperty("parent", QVariant::fromValue(app.window().contentItem()));
    component.completeCreate();
    view->setProperty("visible", true);  // Pop-ups make most of themselves only when they open.
    QTest::qWait(5);
    view->setProperty("visible", false);
}

class EveryView : public testing::TestWithParam<std::vector<std::string>> {};

TEST_P(EveryView, LoadsAndOpensWithoutAWarning) {
    RunningProgram app({.cameras = GetParam()});
    const QObjectList popups = app.all("LazyPopup");
    // Without a lower bound, a search that finds nothing would let the loop pass without opening a
    // single pop-up.
    EXPECT_GT(popups.size(), 15);
    for (QObject* popup : popups) {
        QMetaObject::invokeMethod(popup, "setShown", Q_ARG(QVariant, true));
        QTest::qWait(5);
        QMetaObject::invokeMethod(popup, "close");
    }
    EXPECT_TRUE(eventually([&] { return !app->cameras.hasSecondaryPopup(); }));

    int files = 0;
    // Counting in the loop header includes the singletons that are skipped by continue.
    for (QDirIterator all(":/qml/qml", {"*.qml"}, QDir::Files, QDirIterator::Subdirectories); all.hasNext();
         ++files) {
        const QString file = all.next();
        SCOPED_TRACE(file.toStdString());
        if (sourceOf(file).contains("pragma Singleton")) continue;  // Every other file uses these.
        // The iterator gives paths such as ":/qml/qml/A.qml"; with "qrc" in front they become URLs
        // that the engine can load.
        QQmlComponent component(&app->engine, QUrl("qrc" + file), QQmlComponent::PreferSynchronous);
        ASSERT_TRUE(eventually([&] { return !component.isLoading(); }));
        ASSERT_TRUE(component.isReady()) << component.errorString().toStdString();
        if (standsAlone(file)) makeAndShow(app, component);
    }
    EXPECT_GT(files, 100);
}

TEST(LazyPopup, HasReadItsFileBeforeItIsOpened) {
    const RunningProgram app({.cameras = {}});
    int files = 0;
    for (const QObject* popup : app.all("LazyPopup")) {
        if (popup->property("source").toUrl().isEmpty()) continue;
        ++files;
        EXPECT_TRUE(eventually([&] {
            const auto* const read = popup->property("popup").value<QQmlComponent*>();
            return read && read->isReady();
        })) << popup->property("source").toString().toStdString();
        // The component is ready but has no instance yet: reading the file early must not create
        // the pop-up.
        EXPECT_FALSE(popup->property("item").value<QObject*>());
    }
    EXPECT_GT(files, 3);
}

INSTANTIATE_TEST_SUITE_P(With, EveryView,
                         testing::Values(std::vector<std::string>{},
                                         std::vector<std::string>{"--camera", "4c06"}),
                         [](const auto& info) { return info.param.empty() ? "NoCamera" : "ACamera"; });

}  // namespace
