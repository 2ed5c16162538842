#include <QGuiApplication>
#include <QTimer>
#include <QWindow>

#include "desktop/app/start.h"
#include "desktop/common/app_settings.h"
#include "desktop/shell/qml_helper.h"

// The desktop program with a hasty user: he changes settings and restarts it at once, but only once.
static void changeAndRestart() {
    if (QCoreApplication::arguments().contains("Restart")) return;
    QTimer::singleShot(500, [] {
        Webcam::AppSettings::instance()->setCloseWindowType(0);
        for (QWindow* window : QGuiApplication::topLevelWindows())
            if (window->objectName() == "mainWin") window->setProperty("normalWidth", 1333);
        Webcam::QmlHelper::instance()->restartApp();
    });
}
Q_COREAPP_STARTUP_FUNCTION(changeAndRestart)

int main(int argc, char* argv[]) {
    return Webcam::runDesktopProgram(argc, argv);
}
