#include "desktop/app/program.h"

#include <QDir>
#include <QQmlContext>
#include <QQuickWindow>

#include "desktop/app/program_events.h"
#include "desktop/app/qml_names.h"
#include "desktop/app/step_timer.h"
#include "desktop/common/build_info.h"
#include "desktop/common/files.h"
#include "desktop/common/log.h"
#include "desktop/common/path_helper.h"
#include "desktop/common/region.h"

namespace Webcam {
namespace {

const QUrl kRootView("qrc:/qml/qml/webcam.qml");

}  // namespace

Program::Program(WebcamApplication& application, AppSettings& settingsOfProgram)
    : settings(settingsOfProgram), application_(application) {
    application.watchSystem();
    StepTimer timer;
    followVersion();
    loadLanguage();
    timer.log("version and language");
    events.Init();
    timer.log("EventTracker init");
    registerQmlNames(*this);
    connectAll();
    updates.start();
}

/// What was downloaded for another version of the program is of no use, and what its setup made is made anew.
void Program::followVersion() {
    const QString current = build::identity();
    if (settings.getAppVersion() == current) return;
    LOG_I() << "app version changed from " << settings.getAppVersion() << " to " << current;
    settings.setAppVersion(current);
    Helper::RemoveDir(PathHelper::GetTranslationDir());
    settings.ClearDownloadDir();
    virtualCamera.virtualCamInstallZeruzezera().registerAgain();
    constexpr std::chrono::seconds kForWindowAndCamera(10);
    virtualCamera.virtualCamInstallZeruzezera().prepareModels(kForWindowAndCamera);
}

void Program::loadLanguage() {
    const QString language = settings.curLanguage();
    LOG_I() << "lang: " << language;
    if (!translator.loadLanguage(language)) LOG_W() << "the texts are English";
    LOG_I() << "install translator ret: " << QCoreApplication::installTranslator(&translator);
}

void Program::connectAll() {
    QObject::connect(&application_, &QGuiApplication::applicationStateChanged, &previewer,
                     [this](Qt::ApplicationState state) {
                         settings.setApplicationActive(state == Qt::ApplicationActive);
                         if (state != Qt::ApplicationSuspended && state != Qt::ApplicationHidden) return;
                         LOG_I() << "application state changed to Suspended, stopping recording";
                         previewer.stopRecording(PreviewRecordEnums::FinishRecordReason::Minimum);
                     });
    QObject::connect(&application_, &WebcamApplication::deviceChanged, &settings,
                     &AppSettings::checkMediaFolders);
    connectCameras();
    QObject::connect(&updates.client(), &ClientUpgradeTask::forceUpdateChanged, &hotkeys,
                     [this] { hotkeys.setUpdateForced(updates.client().forceUpdate()); });
    QObject::connect(&application_, &WebcamApplication::appMousePressEvent, &virtualCameraFeature,
                     &VirtualCameraFeature::onAppMousePressEvent);
    QObject::connect(&application_, &WebcamApplication::systemSuspendChanged, &previewer, [this] {
        previewer.recording().finish(PreviewRecordEnums::FinishRecordReason::Others);
        LOG_I() << "device filter system suspend changed, stopping recording";
    });
    QObject::connect(&previewer, &CameraPreviewer::updateVideoFrame, &meetingPicture,
                     &AiRecordSurface::onProcessVideoFrame);
    QObject::connect(&meetings.current.marks(), &MarkTaker::windowsAsideChanged, &cameras,
                     &CameraZeruzezera::setWindowsAside);
    QObject::connect(&shell.helper, &QmlHelper::languageChanged, &translator,
                     &KorTranslator::onChangeLanguage);
    QObject::connect(&settings, &AppSettings::notificationLogged, &cameras,
                     &CameraZeruzezera::bringMainWindow);
    QObject::connect(&engine, &QQmlEngine::warnings, &engine, [this](const QList<QQmlError>& warnings) {
        for (const QQmlError& warning : warnings)
            LOG_E() << "QML error: " << warning.toString();
        if (!warnings.isEmpty()) lastQmlError_ = warnings.last().toString();
    });
}

/// Who follows the active camera hears of another one in the order in which it is connected here, and before
/// any view.
void Program::connectCameras() {
    QObject::connect(&application_, &WebcamApplication::deviceChanged, &cameras,
                     &CameraZeruzezera::onDeviceChanged);
    QObject::connect(&application_, &WebcamApplication::appMousePressEvent, &cameras,
                     &CameraZeruzezera::onAppMousePressEvent);
    QObject::connect(&cameras, &CameraZeruzezera::deviceChanged, &microphones,
                     &AudioZeruzezera::onDeviceChanged);
    QObject::connect(&cameras, &CameraZeruzezera::audioDeviceValidChanged, &microphones,
                     &AudioZeruzezera::audioDeviceValidChanged);
    QObject::connect(&microphones, &AudioZeruzezera::audioInputLostDuringRecording, &cameras, [this] {
        // A camera takes its microphone along into an update, and brings it back.
        if (!updates.installer().busy()) emit cameras.showToast("microphone_replaced");
    });
    QObject::connect(&cameras, &CameraZeruzezera::cameraChanged, &controls,
                     [this] { controls.setCamera(cameras.activeCamera()); });
    QObject::connect(&cameras, &CameraZeruzezera::cameraChanged, &logUploader,
                     [this] { logUploader.SetCamera(cameras.activeCamera()); });
    QObject::connect(&cameras, &CameraZeruzezera::cameraChanged, &hotkeys, &HotkeyManager::Init);
    QObject::connect(&cameras, &CameraZeruzezera::cameraChanged, &microphones, [this] {
        cameras.camera() ? microphones.detectAudioDeviceIfIdle()
                         : microphones.clearSupportHostVolumeWhenNoCamera();
    });
    QObject::connect(&cameras, &CameraZeruzezera::cameraExpected, &previewer, &CameraPreviewer::expectCamera);
    QObject::connect(&cameras, &CameraZeruzezera::cameraChanged, &previewer,
                     [this] { previewer.setCamera(cameras.activeCamera()); });
    QObject::connect(&previewer, &CameraPreviewer::recorderStateChanged, &cameras, [this] {
        if (previewer.recordingOn()) cameras.keepCamera();
    });
    QObject::connect(&previewer, &CameraPreviewer::isVerticalResolutionChanged, &cameras,
                     &CameraZeruzezera::isVerticalResolutionChanged);
    QObject::connect(&cameras, &CameraZeruzezera::resetStarted, &previewer,
                     &CameraPreviewer::ResetPreviewerSettings);
    QObject::connect(&cameras, &CameraZeruzezera::resetFinished, &previewer,
                     &CameraPreviewer::resetPreviewer);
}

int Program::run() {
    ReportOpenApp(cameras);
    const int result = QCoreApplication::exec();
    saveWork();
    return result;
}

void Program::saveWork() {
    // A restart, an update and the end of the user's session don't ask about a running meeting.
    meetings.viewModel.stopRecording(true);
    teleprompter.flush();
}

bool Program::loadViews() {
    const QString besideProgram = QCoreApplication::applicationDirPath() + "/qml";
    if (QDir(besideProgram).exists()) {
        LOG_I() << "qml dir: " << besideProgram;
        engine.addImportPath(besideProgram);
    }
    engine.rootContext()->setContextProperty("appDir", QCoreApplication::applicationDirPath());
    LOG_I() << "begin load qml";
    engine.load(kRootView);
    LOG_I() << "end load qml";
    cameras.setMainWindow(&engine);
    QQuickWindow* const window = cameras.mainWindow();
    if (!window) {
        LOG_E() << "engine load failed";
        return false;
    }
    QObject::connect(
        window, &QQuickWindow::frameSwapped, window, [] { LOG_I() << "first frame shown"; },
        Qt::SingleShotConnection);
    return true;
}

void Program::onOtherStart(const QString& arguments) {
    meetings.account.onStart(arguments);
    cameras.ShowMainWindow();
    cameras.bringToFront(cameras.mainWindow());
}

void Program::saveAll() {
    areas.closeAndWait();
    controls.ptz().stopAndWait();
    virtualCamera.flush();
    settings.sync();
}

}  // namespace Webcam
