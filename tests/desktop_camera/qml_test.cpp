/*
 * Runs a small QML view against a simulated camera and checks both directions of the link between
 * them. The camera is handed in as a context property; the view's bindings copy its values into
 * properties that the test reads back, while the view's own writes and slot calls are checked
 * through the camera's getters. Warnings of the engine are gathered all the while and must be
 * empty at the end.
 */
#include <QQmlComponent>
#include <QQmlContext>
#include <QQmlEngine>

#include "connected_camera.h"
#include "desktop/camera/motion/pan_tilt_zoom.h"
#include "desktop/camera/motion/person_selection.h"
#include "desktop/camera/preview_situation.h"

using namespace Webcam;

/// A view writes properties, calls slots, reads enumerations and repeats the people in view.
TEST(CameraInQml, IsBoundCalledAndRepeated) {
    ConnectedCamera camera("4c06", {"people=0.25,0.25,0.5,0.5;0.5,0.5,0.25,0.25", "streaming=1"});
    camera->preview() = {.previewing = true};
    camera->people().setUserSeesPeople([] { return true; });
    qmlRegisterUncreatableType<CameraKorva>("Webcam", 1, 0, "CameraKorva", "CameraKorva cannot be created");
    QQmlEngine engine;
    QStringList warnings;
    // A binding or call that fails at run time only raises a warning and create() still succeeds,
    // so this has to be connected before the component is loaded.
    QObject::connect(&engine, &QQmlEngine::warnings, &engine, [&](const QList<QQmlError>& errors) {
        for (const QQmlError& error : errors)
            warnings.append(error.toString());
    });
    engine.rootContext()->setContextProperty("camera", &*camera);
    QQmlComponent component(&engine);
    component.setData(R"(
        import QtQuick
        import Webcam as Webcam
        Item {
            property bool mirrored: camera.mirrorChecked
            property string name: camera.displayName
            property bool movable: camera.supportPTZDrag
            property double peopleWidth: 0
            property int people: repeater.count
            Repeater {
                id: repeater
                model: camera.rects
                Item { Component.onCompleted: peopleWidth += modelData.w * modelData.kind }
            }
            Component.onCompleted: {
                camera.mirrorChecked = true
                camera.trackingSpeed = 2
                camera.setAiZoomChecked(true)
                camera.setPitch(45)
                camera.setVideoModeToCamera(5)
                camera.exitAllMode()
                camera.autoTrackClicked(Webcam.CameraKorva.App)
            }
        })",
                      {});
    // create() hands the object to the caller. Declared after the engine, the view is destroyed
    // before it.
    const std::unique_ptr<QObject> view(component.create());
    ASSERT_TRUE(view) << component.errorString().toStdString();
    EXPECT_TRUE(view->property("mirrored").toBool() && view->property("movable").toBool());
    EXPECT_EQ(view->property("name").toString(), camera->displayName());
    EXPECT_EQ(camera->trackingSpeed(), 2);
    EXPECT_TRUE(camera->aiZoomChecked());
    EXPECT_EQ(camera->ptz().pitch(), 45);
    // The people come from the camera's picture some time after the view is made, so the count is
    // waited for.
    EXPECT_TRUE(eventually([&] { return view->property("people").toInt() == 2; }));
    // The widths are 0.5 and 0.25, together 0.75. Each is multiplied by its kind, and a kind above
    // 1 makes the sum larger, hence no exact comparison.
    EXPECT_GE(view->property("peopleWidth").toDouble(), 0.75);
    EXPECT_EQ(warnings.join('\n').toStdString(), "");
}
