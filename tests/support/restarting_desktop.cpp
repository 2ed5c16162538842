#include <QGuiApplication>
#include <QProcess>
#include <QThread>
#include <QTimer>
#include <QWindow>

#include "desktop/app/start.h"
#include "desktop/common/app_settings.h"
#include "desktop/shell/qml_helper.h"

// The desktop program with a hasty user: he changes settings and restarts it at once, but only once. With the
// argument "quit" he quits it instead, and starts it again before it has ended. With "hang" it stops
// answering.
static void changeAndRestart() {
    const QStringList arguments = QCoreApplication::arguments();
    if (arguments.contains("Restart")) return;
    if (arguments.contains("hang")) {
        QTimer::singleShot(500, [] {
            qInfo("the program hangs from now on");
            QThread::sleep(600);
        });
        return;
    }
    QTimer::singleShot(500, [quits = arguments.contains("quit")] {
        Webcam::AppSettings::instance()->setCloseWindowType(0);
        for (QWindow* window : QGuiApplication::topLevelWindows())
            if (window->objectName() == "mainWin") window->setProperty("normalWidth", 1333);
        if (!quits) return Webcam::QmlHelper::instance()->restartApp();
        QProcess::execute(QCoreApplication::applicationFilePath());
        QCoreApplication::exit(0);
    });
}
Q_COREAPP_STARTUP_FUNCTION(changeAndRestart)

int main(int argc, char* argv[]) {
    return Webcam::runDesktopProgram(argc, argv);
}
