/*
 * Makes some of the program's objects and registers them as QML singletons, along with four QML
 * files that are singletons too. The registrations hold the members' addresses, so a Stage must be
 * made before the QML that uses it is loaded and must outlive that QML's engine.
 */
#pragma once

#include <QQmlEngine>

#include "desktop/camera/list/camera_zeruzezera.h"
#include "desktop/common/app_settings.h"
#include "desktop/common/event_tracker.h"
#include "desktop/common/kor_translator.h"
#include "desktop/common/settings/virtual_cam_params.h"
#include "desktop/shell/qml_helper.h"

/// The program's objects that controls reach by name, without the rest of the program. One at a time.
class Stage {
public:
    Stage() {
        show("Webcam", "Zeruzezera", cameras);
        show("Webcam", "Theme", cameras.theme());
        show("Webcam", "Settings", settings);
        show("Webcam", "QmlHelper", helper);
        show("Korva.ts", "KorvaTS", translator);
        file("KorUI", "KorUI", "KorUI.qml");
        file("KorIcon", "KorIcon", "KorIcon.qml");
        file("KorTS", "TS", "CustomTranslation.qml");
        file("KorViews", "Views", "Views.qml");
    }

    Webcam::AppSettings settings;
    Webcam::KorTranslator translator;
    Webcam::EventTracker events;
    // Declared before `cameras`, which is built from it.
    Webcam::VirtualCamParams records;
    Webcam::CameraZeruzezera cameras{records};
    Webcam::QmlHelper helper{[] { return Webcam::RunningWork(); }};

private:
    static void show(const char* module, const char* name, QObject& object) {
        // These objects are members and not made by new, so the QML engine must never delete them.
        QQmlEngine::setObjectOwnership(&object, QQmlEngine::CppOwnership);
        qmlRegisterSingletonInstance(module, 1, 0, name, &object);
    }
    static void file(const char* module, const char* name, const char* file) {
        qmlRegisterSingletonType(QUrl(QString("qrc:/qml/qml/custom/") + file), module, 1, 0, name);
    }
};
