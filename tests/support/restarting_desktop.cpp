#include <QGuiApplication>
#include <QProcess>
#include <QQmlEngine>
#include <QThread>
#include <QTimer>
#include <QWindow>
#include <csignal>
#include <optional>

#include "desktop/app/start.h"
#include "desktop/common/app_settings.h"
#include "desktop/meeting/ai_recording_view_model.h"
#include "desktop/shell/qml_helper.h"
#include "desktop/teleprompter/teleprompter_view_model.h"
#include "platform/system/clock.h"

// The desktop program with a hasty user: he changes settings and restarts it at once, but only once. With the
// argument "quit" he quits it instead, and starts it again before it has ended. With "hang" it stops
// answering, and nobody waits long for that. With "work" and the process of the X server he works until that
// is killed.
template <class Model>
static Model* model(const char* name) {
    for (QWindow* const window : QGuiApplication::topLevelWindows())
        if (QQmlEngine* const engine = qmlEngine(window))
            return engine->singletonInstance<Model*>(qmlTypeId("Webcam", 1, 0, name));
    return nullptr;
}

/// Kills the X server as soon as a meeting has some sound and a script has new words.
static void workUntilScreenGoes(int server) {
    Webcam::AppSettings::instance()->setShowPrivacyAgreementPrompt(false);
    auto* const pause = new QTimer(qApp);
    pause->callOnTimeout([=] {
        auto* const meeting = model<Webcam::AiRecordingViewModel>("AiRecordingViewModel");
        if (!meeting) return;
        if (!meeting->meetingOn()) return meeting->startRecording(true);
        if (meeting->recordingTime() < "00:01") return;
        pause->stop();
        model<Webcam::TeleprompterViewModel>("TeleprompterViewModel")
            ->createScript("Speech", "the last words");
        kill(server, SIGKILL);
    });
    pause->start(100);
}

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
    if (const qsizetype server = arguments.indexOf("work") + 1) {
        QTimer::singleShot(500, [process = arguments[server].toInt()] { workUntilScreenGoes(process); });
        return;
    }
    QTimer::singleShot(500, [quits = arguments.contains("quit")] {
        Webcam::AppSettings::instance()->setCloseWindowType(0);
        if (!quits) return Webcam::QmlHelper::instance()->restartApp();
        QProcess::execute(QCoreApplication::applicationFilePath());
        QCoreApplication::exit(0);
    });
}
Q_COREAPP_STARTUP_FUNCTION(changeAndRestart)

int main(int argc, char* argv[]) {
    std::optional<platform::clock::Faster> faster;
    if (argc > 1 && argv[1] == std::string("hang")) faster.emplace(20);
    return Webcam::runDesktopProgram(argc, argv);
}
