#include "desktop/app/start.h"

#include <QApplication>
#include <QFile>
#include <QImageReader>
#include <QMessageBox>
#include <QPushButton>
#include <QQuickStyle>
#include <QQuickWindow>
#include <QThread>
#include <QWindow>
#include <atomic>
#include <cstring>
#include <future>
#include <iostream>
#include <semaphore>

#include "desktop/app/hwaccel_start.h"
#include "desktop/app/log_file.h"
#include "desktop/app/program.h"
#include "desktop/app/program_events.h"
#include "desktop/app/step_timer.h"
#include "desktop/common/build_info.h"
#include "desktop/common/files.h"
#include "desktop/common/log.h"
#include "desktop/common/path_helper.h"
#include "desktop/common/region.h"
#include "desktop/common/report_context.h"
#include "desktop/common/services.h"
#include "desktop/support/crash_monitor/app_monitor.h"
#include "media/hwaccel_probe.h"
#include "platform/devices/screens.h"
#include "platform/system/clock.h"
#include "platform/system/end_request.h"
#include "platform/system/heap.h"
#include "platform/system/machine.h"
#include "platform/system/process.h"
#include "platform/system/shader_cache.h"
#include "platform/system/single_instance.h"

namespace Webcam {
namespace {

using namespace std::chrono_literals;

constexpr char kRestart[] = "Restart";
constexpr int kFailedStart = 1;
/// After this time without an answer the event loop hangs. While the program is starting it answers late.
std::chrono::milliseconds longestWork() {
    return std::chrono::ceil<std::chrono::milliseconds>(platform::clock::onMachine(10s));
}
/// The event loop's code when the views that are loaded after the first frame fail.
constexpr int kLateViewsFailed = -1;

/// Where settings and data lie follows from the names.
void setIdentity() {
    QCoreApplication::setOrganizationDomain(services::common("organisation_domain"));
    QCoreApplication::setOrganizationName("Korvel");
    QCoreApplication::setApplicationName(build::kName);
    QCoreApplication::setApplicationVersion(build::kShortVersion);
}

/// Keeps what the program has stored from the PC's other users, also what earlier versions wrote for all.
void closeFoldersToOthers() {
    for (const QString& folder :
         {PathHelper::GetAppLocalDataDir() + "/..", PathHelper::GetDocumentsDir() + "/Korvel"})
        QFile::setPermissions(folder, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
}

void prepareQt() {
    QImageReader::setAllocationLimit(0);
    QQuickStyle::setStyle("Basic");
    QCoreApplication::setAttribute(Qt::AA_DontCreateNativeWidgetSiblings);
    QGuiApplication::setHighDpiScaleFactorRoundingPolicy(Qt::HighDpiScaleFactorRoundingPolicy::PassThrough);
    for (const char* variable : {"QML_DISABLE_DISK_CACHE", "QSG_INFO", "DISABLE_RTSS_LAYER"})
        qputenv(variable, "1");
    // Wayland lets no program say where the toolbar and its panels are to be, so its X server is better.
    if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM")) qputenv("QT_QPA_PLATFORM", "xcb;wayland");
}

/// Mesa's software driver crashes when two threads draw at the same time, each in a window of its own, as Qt
/// Quick does by default. So all windows are drawn on the GUI thread, with one context. That needs one format
/// for opaque and translucent windows, and EGL: GLX would make a window's buffers anew for each frame.
void prepareSoftwareDriver() {
    qputenv("QSG_RENDER_LOOP", "basic");
    qputenv("QT_XCB_GL_INTEGRATION", "xcb_egl");
    QQuickWindow::setDefaultAlphaBuffer(true);
}

/// On the console, and in a window for a user who started the program without one.
void tellWhyNotStarted(const QString& reason) {
    std::cerr << reason << std::endl;
    if (QGuiApplication::platformName() != "offscreen") QMessageBox::critical(nullptr, build::kName, reason);
}

/// For a start that can't trust the settings: in the system's language.
QString builtinText(const char* key) {
    KorTranslator texts;
    for (const QString& language : {QString("English"), Helper::GetSystemLanguage()})
        texts.load(Helper::GetBuiltinTranslationFilePath(language));
    return texts.translateText(key);
}

int refuseForHome(std::error_code failure) {
    tellWhyNotStarted(builtinText("start_failed_home").arg(QString::fromStdString(failure.message())));
    return kFailedStart;
}

/// Of a program that runs but hangs. Returns whether the user wants this one in its place.
bool offerToReplace(int argc, char* argv[]) {
    setIdentity();
    const QApplication application(argc, argv);
    const QString question = builtinText("start_no_answer");
    std::cerr << question << std::endl;
    if (QGuiApplication::platformName() == "offscreen") return false;
    QMessageBox box(QMessageBox::Warning, build::kName, question);
    const QAbstractButton* const restart =
        box.addButton(builtinText("button_restart_now"), QMessageBox::AcceptRole);
    box.addButton(builtinText("cancel"), QMessageBox::RejectRole);
    box.exec();
    return box.clickedButton() == restart;
}

/// Returns the whole command line. The secret of a sign-in is overwritten where it stood, since everybody on
/// this PC can read that in the list of processes.
std::string takeCommandLine(int argc, char* argv[]) {
    std::string all;
    for (int i = 0; i < argc; ++i) {
        all += argv[i];
        if (char* const secret = std::strstr(argv[i], "secret="))
            std::fill_n(secret, std::strlen(secret), '*');
    }
    return all;
}

/// A running program gets the command line of this start, unless it is just about to make way for it. Returns
/// this process's exit code, or nothing when it is the first.
std::optional<int> handOver(platform::SingleInstance& instance, const std::string& commandLine, int argc,
                            char* argv[]) {
    if (instance.isPrimary()) return std::nullopt;
    if (argc <= 1 || argv[1] != std::string(kRestart)) {
        if (instance.send(commandLine, longestWork()) != platform::Delivery::NoAnswer) return 0;
        if (!offerToReplace(argc, argv)) return kFailedStart;
        if (!instance.endPrimary()) return 0;  // It has answered after all.
    }
    return instance.takeOver(10s) ? std::nullopt : std::optional(0);
}

[[noreturn]] void endForViews(const QString& details) {
    tellWhyNotStarted(KorTranslator::instance()->translateText("start_failed_views").arg(details));
    platform::endOwnProcess(kFailedStart);
}

const dekto::IAppMonitor* startCrashMonitor(const QString& logFolder) {
    dekto::IAppMonitor* const monitor = dekto::CreateOrGetAppMonitor(dekto::kCrashMonitor);
    monitor->Init(true, "main_process", Helper::GetAnnotations(), logFolder.toStdString());
    return monitor;
}

/// The program's event loop, as it is seen from outside: a later start of the program learns whether it
/// hangs, and the system may ask it to end.
class EventLoop {
public:
    explicit EventLoop(Program& program) : program_(program) {}

    int run() {
        const int result = program_.run();
        end_.set_value();
        return result;
    }

    /// Returns when the program has heard of the later start.
    void takeOtherStart(const std::string& arguments) {
        ++unheardStarts_;
        QMetaObject::invokeMethod(qApp, [this, text = QString::fromStdString(arguments)] {
            --unheardStarts_;
            program_.onOtherStart(text);
        });
        while (unheardStarts_ > 0 && hasEnded_.wait_for(20ms) == std::future_status::timeout) {
        }
    }
    /// The program was started again too late to hear of it.
    [[nodiscard]] bool missedStart() const { return unheardStarts_ > 0; }

    void takeEndRequest() {
        LOG_I() << "the system asks the program to end";
        QMetaObject::invokeMethod(qApp, [] { QCoreApplication::exit(0); });
        if (hasEnded_.wait_for(longestWork()) == std::future_status::ready) return;
        LOG_E() << "the program hangs and is ended";
        endFromOutside(0s);
    }

    void takeEndOfScreens() {
        LOG_E() << "the server of the screens is gone, and the program ends";
        endFromOutside(longestWork());
    }
    /// On the GUI thread, when it notices that as well.
    void saveWork() {
        program_.saveWork();
        workIsSaved_.release();
    }

private:
    /// Saves what can be saved while the event loop hangs, and waits so long for saveWork().
    [[noreturn]] void endFromOutside(std::chrono::milliseconds forWork) {
        const std::scoped_lock onlyOnce(ending_);
        program_.previewer.recording().finish(PreviewRecordEnums::FinishRecordReason::AppClosed);
        (void)workIsSaved_.try_acquire_for(forWork);
        program_.settings.sync();
        program_.updates.installer().waitUntilSent();
        platform::endOwnProcess(kFailedStart);
    }

    Program& program_;
    std::promise<void> end_;
    const std::shared_future<void> hasEnded_ = end_.get_future();
    std::atomic<int> unheardStarts_ = 0;
    std::mutex ending_;
    std::binary_semaphore workIsSaved_{0};
};

QtMessageHandler logMessage = nullptr;
std::function<void()> saveWork;

/// Qt ends the process as soon as it has told that the X server is gone. Each thread that notices it waits
/// here instead for EventLoop::takeEndOfScreens(), and the GUI thread saves the user's work first.
void handleMessage(QtMsgType type, const QMessageLogContext& context, const QString& message) {
    logMessage(type, context, message);
    if (!message.startsWith("The X11 connection broke")) return;
    if (QThread::currentThread() == qApp->thread())
        if (const auto save = std::exchange(saveWork, {})) save();
    std::this_thread::sleep_for(2min);
}

void closeDown(Program& program, const char* reason) {
    // The user sees the program go at once, however long a disk or a camera takes for the rest.
    for (QWindow* const window : QGuiApplication::topLevelWindows())
        window->hide();
    program.previewer.closePreview(true);
    program.whiteboard.surface().setIsSmartboard(false);
    ReportCloseApp(program.cameras, reason);
    program.saveAll();
    program.events.Terminate();
    program.updates.installer().waitUntilSent();
}

}  // namespace

int runDesktopProgram(int argc, char* argv[]) {
    if (argc > 1 && argv[1] == std::string(hwcodec::kProbeWorkerArgument))
        return hwcodec::RunProbeWorkerMain(argc, argv);

    const std::string commandLine = takeCommandLine(argc, argv);
    platform::useOneHeap();  // Otherwise each thread keeps the memory of the largest pictures it has had.
    platform::guardShaderCache();
    StepTimer timer;
    platform::SingleInstance instance(build::kName);
    if (!instance.failure()) {
        if (const auto exitCode = handOver(instance, commandLine, argc, argv)) return *exitCode;
    }

    setIdentity();
    closeFoldersToOthers();
    prepareQt();
    if (!platform::machine::hasGraphicsCard() || !platform::screens::reachGraphicsCard())
        prepareSoftwareDriver();
    WebcamApplication application(argc, argv);
    if (instance.failure()) return refuseForHome(instance.failure());
    const QString logFolder = SetupLogFile();
    timer.log("WebcamApplication start");
    LOG_I() << "app version: " << AppSettings::getVersion();
    const auto running = platform::NamedMutex::createLocked("KorvaOstrelAppMutex");
    LOG_I() << "create app mutex, " << (running ? "held" : "null");
    AppSettings settings;
    dekto::followConsent(settings);
    const dekto::IAppMonitor* const crashMonitor = startCrashMonitor(logFolder);
    timer.log("CreateOrGetAppMonitor");

    Program program(application, settings);
    const HwaccelStart hwaccel;
    timer.log("Init model and engine");
    EventLoop loop(program);
    instance.receive(std::bind_front(&EventLoop::takeOtherStart, &loop));
    if (!program.loadViews()) endForViews(program.lastQmlError());
    program.meetings.account.onStart(QString::fromStdString(commandLine));
    const auto endRequest = platform::EndRequestWatch::create([&] { loop.takeEndRequest(); });
    const auto screens = platform::screens::watchServer([&] { loop.takeEndOfScreens(); });
    saveWork = [&] { loop.saveWork(); };
    logMessage = qInstallMessageHandler(handleMessage);

    const int result = loop.run();
    if (result == kLateViewsFailed) endForViews(program.lastQmlError());
    const bool restarts = result == kRestartExitCode;
    closeDown(program, restarts ? "others" : "system_tray");
    dekto::DestroyAppMonitor(crashMonitor);
    // Last, since the new process waits only a short time for the end of this one. A user who has started the
    // program again while it was ending gets it back too.
    if (restarts || loop.missedStart()) {
        LOG_W() << "restarting app....";
        LOG_I() << "Restart return value: "
                << platform::startDetached({platform::ownProgramFile(), {kRestart}}).has_value();
    }
    platform::endOwnProcess(0);
}

}  // namespace Webcam
