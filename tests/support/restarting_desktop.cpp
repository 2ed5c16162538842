#include <QCoreApplication>
#include <QQuickWindow>
#include <QTimer>

#include "desktop/app/start.h"
#include "desktop/camera/camera_zeruzezera.h"
#include "desktop/common/app_settings.h"
#include "desktop/shell/qml_helper.h"

// The desktop program with a hasty user: he changes settings and restarts it at once, but only once.
static void changeAndRestart() {
    if (QCoreApplication::arguments().contains("Restart")) return;
    QTimer::singleShot(500, [] {
        Webcam::AppSettings::instance()->setCloseWindowType(0);
        Webcam::CameraZeruzezera::instance()->mainWindow()->setProperty("normalWidth", 1333);
        Webcam::QmlHelper::instance()->restartApp();
    });
}
Q_COREAPP_STARTUP_FUNCTION(changeAndRestart)

int main(int argc, char* argv[]) {
    return Webcam::runDesktopProgram(argc, argv);
}
