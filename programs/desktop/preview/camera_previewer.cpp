#include "desktop/preview/camera_previewer.h"

#include <QFileInfo>
#include <QMetaEnum>
#include <QUrl>
#include <chrono>

#include "desktop/camera/camera_korva.h"
#include "desktop/camera/device/camera_link.h"
#include "desktop/camera/motion/video_modes.h"
#include "desktop/camera/preview_situation.h"
#include "desktop/common/app_settings.h"
#include "desktop/common/kor_translator.h"
#include "desktop/common/log.h"
#include "desktop/preview/media_file.h"
#include "desktop/preview/video_frames.h"
#include "platform/system/clock.h"
#include "platform/system/desktop_shell.h"
#include "uvc/uvc_camera_extend.h"

namespace Webcam {
namespace {

using namespace std::chrono_literals;

constexpr auto kOpeningLimit = 10s;
constexpr auto kReopeningDelay = 1s;  // By then a camera that stays away has left the list.
constexpr auto kModeCheckDelay = 50ms;

}  // namespace

CameraPreviewer::CameraPreviewer(VirtualCamParams& records, const AudioZeruzezera& microphones,
                                 QObject* parent)
    : PropertyOwner(parent),
      records_(records),
      recording_(microphones, [this](const char* event,
                                     const QVariantMap& properties) { events_.report(event, properties); }),
      events_(*this, microphones, helpers_) {
    helpers_.setObjectName("preview helper");
    followStreams();
    followRecording();
    opening_.setInterval(
        std::chrono::duration_cast<std::chrono::milliseconds>(platform::clock::onMachine(kOpeningLimit)));
    opening_.setSingleShot(true);
    connect(&opening_, &QTimer::timeout, this, [this] {
        LOG_W() << "no picture came, closing the preview";
        giveUpStream();
    });
    connect(&questions_, &StreamQuestions::formatTold, this, &CameraPreviewer::followStream);
    connect(&questions_, &StreamQuestions::otherProgramsTold, this, &CameraPreviewer::describe);
    connect(this, &CameraPreviewer::preventRepeateOpen, this, [this] { own_.leftCall = true; });
    // Queued, because who saves a record may be in the middle of a change.
    connect(&records_, &VirtualCamParams::saved, this, &CameraPreviewer::follow, Qt::QueuedConnection);
}

CameraPreviewer::~CameraPreviewer() = default;

void CameraPreviewer::followStreams() {
    connect(&stream_, &Previewer::previewerStateChanged, this, [this](PreviewState state) {
        const PreviewState before = std::exchange(own_.stream, state);
        // Also before its first picture: a plug often loses contact once more.
        if (state == PreviewState::PreviewClosed && before != state) onStreamLost();
        follow();
    });
    connect(&stream_, &Previewer::updateVideoFrame, this, &CameraPreviewer::showFrame);
    connect(&stream_, &Previewer::captureStalled, this, [this] {
        recording_.onStalled();
        giveUpStream();
        emit streamLocked();
    });
}

void CameraPreviewer::followRecording() {
    recording_.follow(stream_);
    connect(&recording_, &VideoRecording::stateChanged, this, &CameraPreviewer::recorderStateChanged);
    connect(&recording_, &VideoRecording::stateChanged, this, &CameraPreviewer::follow);
    connect(&recording_, &VideoRecording::timeChanged, this, &CameraPreviewer::recordingTimeChanged);
    connect(&recording_, &VideoRecording::muteChanged, this, &CameraPreviewer::muteRecordingChanged);
    connect(&recording_, &VideoRecording::failed, this, &CameraPreviewer::recordErrorOccurred);
    connect(&recording_, &VideoRecording::saved, this, [this](const QString& folder) {
        update(toastDesc_, folder, &CameraPreviewer::toastDescChanged);
        emit recordFinished(true);
    });
    connect(AppSettings::instance(), &AppSettings::recordFormatChanged, this,
            &CameraPreviewer::recordFormatIndexChanged);
}

// What happens

void CameraPreviewer::expectCamera(const CameraLink& camera) {
    const auto record = records_.GetParam(QString::fromStdString(camera.record.display_name), camera.serial);
    const bool isForService = camera.can(Capability::VirtualCamera) &&
                              (virtualCamera_.service().inCall || records_.wantsVirtual(*record));
    if (camera_ || isForService) return;
    device_ = camera.record;
    record_ = record;
    follow();
}

void CameraPreviewer::setCamera(const std::shared_ptr<CameraKorva>& camera) {
    recording_.stop(FinishRecordReason::CameraDisconnected);
    if (camera_) {
        camera_->disconnect(this);
        camera_->preview() = {};
    }
    camera_ = camera;
    record_ = camera ? records_.GetParam(camera->devicePath(), camera->serialNum()) : nullptr;
    questions_.setCamera(camera);
    device_ = camera ? camera->link().record : uvc::UVCCameraInfo();
    own_.neededByFeature = own_.resetting = own_.strangePortrait = hadEffects_ = false;
    camera_ ? followCamera() : forgetFormat();
    streamed_ = currentViewData();
    if (camera_ && is4kVertical()) followAudioMode(streamed_);
    startPreview();
    state_ == PreviewState::Previewing ? tellState() : describe({});  // Its picture may have come first.
    // Another program may have the camera, in another format than the remembered one.
    if (!followed_) questions_.askFormat();
    emit cameraChanged();
}

void CameraPreviewer::setVideoSurface(QVideoSink* surface) {
    if (surface == surface_) return;
    if (surface_) surface_->setVideoFrame({});
    surface_ = surface;
    emit videoSurfaceChanged();
    follow();
}

void CameraPreviewer::openPreviewByUser() {
    LOG_I() << "open preview by user";
    records_.store(record_.get(), &VirtualCamParam::previewSwitch, false);
    startPreview();
}

void CameraPreviewer::closePreviewByUser() {
    LOG_I() << "close preview by user";
    own_.neededByFeature = false;
    streamFailed_ = false;
    records_.store(record_.get(), &VirtualCamParam::previewSwitch, true);
    follow();
}

void CameraPreviewer::setVirtualImp(bool enable, bool keepPresetSelection) {
    if (enable && !virtualCamera_.stillInstalled()) {
        emit isVirtualChanged();  // Also without a change: the user's switch has to fall back.
        return;
    }
    own_.leftCall = !enable;
    if (!enable) emit virtualStreamDeclined();
    if (record_) records_.setVirtual(*record_, enable);
    if (enable != isVirtual_) {
        recording_.breakOff("recording_stop_tip_because_virtual_camera");
        if (camera_ && !keepPresetSelection) emit camera_->presetSceneCancelSelected();
    }
    follow();
}

void CameraPreviewer::followService() {
    own_.serviceHeard = true;
    follow();
}

bool CameraPreviewer::openVirtualCamera() {
    if (previewing()) return true;
    if (!camera_ || !camera_->can(Capability::VirtualCamera)) return false;
    uvc::UVCDeviceStatus status;
    const bool inUse = camera_->link().vendor->GetDeviceStatus(status) && status.streaming;
    if (inUse && !virtualCamera_.service().running) return false;  // Only the service would share it.
    own_.neededByFeature = true;
    startPreview();
    return true;
}

void CameraPreviewer::closeVirtualCamera() {
    own_.neededByFeature = false;
    follow();
}

void CameraPreviewer::ResetPreviewerSettings() {
    if (!camera_) return;
    own_.resetting = true;
    follow();
    setCurFormat(kDefaultFormat);
    AppSettings::instance()->setRecordFormat("mp4");
}

void CameraPreviewer::resetPreviewer() {
    own_.resetting = false;
    startPreview();
}

// What follows from it

PreviewFacts CameraPreviewer::facts() const {
    return {.cameraName = device_.friendly_name,
            .cameraPath = device_.display_name,
            .feedsVirtualCamera = camera_ && camera_->can(Capability::VirtualCamera),
            .format = camera_ ? currentViewData() : chosenFormat(),
            .closedByUser = closedByUser(),
            .wantsVirtual = record_ && records_.wantsVirtual(*record_),
            .shown = surface_ != nullptr,
            .recording = recording_.isActive(),
            .virtualCameraInstalled = virtualCamera_.installed(),
            .service = virtualCamera_.service(),
            .own = own_};
}

void CameraPreviewer::follow() {
    questions_.followSharing(closedByUser());
    followEffects();
    update(virtualStatus_, virtualCamera_.service().running, &CameraPreviewer::virtualStatusChanged);
    own_.leftCall = own_.leftCall && virtualStatus_;
    own_.joinedCall = joinsCall(facts());
    followFormat();
    update(virtualPicture_, pictureOfVirtualCamera(facts()), &CameraPreviewer::virtualPictureChanged);
    if (const auto due = dueStream(facts()); due != followed_) {
        if (due && due->isVirtual && !virtualCamera_.stillInstalled()) return follow();
        const auto before = std::exchange(followed_, due);
        due ? open(*due, before) : close();
    }
    setState(shownState(facts()));
}

void CameraPreviewer::startPreview() {
    if (own_.stream == PreviewState::PreviewClosed) followed_.reset();
    follow();
}

void CameraPreviewer::open(const CaptureParams& due, const std::optional<CaptureParams>& before) {
    const ServiceStatus service = virtualCamera_.service();
    if (!before || !recording_.canFollow(*before, due))
        recording_.breakOff(service.inCall || service.callEnded ? "recording_stop_tip_because_call"
                                                                : "recording_stop_tip_because_format");
    recording_.skipPictures();
    streamFailed_ = false;
    own_.stream = PreviewState::PreviewNull;
    own_.serviceHeard = false;
    opening_.start();
    emit resolutionSwitchingChanged();
    stream_.startCapture(due);
}

void CameraPreviewer::close() {
    recording_.stop(FinishRecordReason::Default);
    own_.stream = PreviewState::PreviewClosing;
    setState(PreviewState::PreviewClosing);
    if (surface_) surface_->setVideoFrame({});
    emit updateVideoFrame({});
    stream_.stopCapture();
    own_.stream = PreviewState::PreviewClosed;
}

void CameraPreviewer::closePreview(bool close_app) {
    LOG_I() << "close Preview";
    if (close_app) recording_.finish(FinishRecordReason::AppClosed);
    close();
    setState(shownState(facts()));
    if (close_app) helpers_.waitForDone();  // The preview's last event belongs before the program's.
}

void CameraPreviewer::giveUpStream() {
    streamFailed_ = true;
    closePreview();
}

/// A camera that is plugged in again at once never leaves the list, so nothing else would start its preview.
void CameraPreviewer::onStreamLost() {
    recording_.stop(FinishRecordReason::CameraDisconnected);
    QTimer::singleShot(kReopeningDelay, this, [this, lost = std::weak_ptr(camera_)] {
        if (camera_ && camera_ == lost.lock() && own_.stream == PreviewState::PreviewClosed) startPreview();
    });
}

void CameraPreviewer::setState(PreviewState state) {
    if (state_ == state) return;
    state_ = state;
    state == PreviewState::PreviewNull ? opening_.start() : opening_.stop();
    emit resolutionSwitchingChanged();
    tellState();
}

void CameraPreviewer::tellState() {
    describe({});
    tellCamera();
    if (state_ == PreviewState::Previewing) {
        if (recording_.isActive()) recording_.awaitEffects(isVirtual_);
        questions_.askFormat();
        emit previewStartedResync();
        QTimer::singleShot(kModeCheckDelay, this, [this] {
            if (camera_) camera_->modes().updateVideoMode();
        });
    } else if (state_ == PreviewState::PreviewOccupied ||
               state_ == PreviewState::PreviewVirtualStreamOccupied) {
        questions_.askOtherPrograms();
    }
    LOG_I() << "preview state changed to : "
            << QMetaEnum::fromType<PreviewState>().valueToKey(static_cast<int>(state_));
    emit stateChanged();
    emit curFormatChanged();
}

/// Says why there is no picture.
void CameraPreviewer::describe(const QStringList& otherPrograms) {
    const PreviewNotice notice = noticeOf(state_, camera_.get(), streamFailed_, otherPrograms);
    update(notice_.use, notice.use, &CameraPreviewer::previewStreamUseDescChanged);
    update(notice_.useArgument, notice.useArgument, &CameraPreviewer::previewStreamUseDescArgChanged);
    update(notice_.main, notice.main, &CameraPreviewer::previewStreamMainDescChanged);
}

void CameraPreviewer::tellCamera() {
    if (!camera_) return;
    camera_->preview() = {.opening = state_ == PreviewState::PreviewNull,
                          .previewing = state_ == PreviewState::Previewing,
                          .vertical = isVerticalResolution_};
}

void CameraPreviewer::showFrame(const QVideoFrame& frame) {
    if (state_ != PreviewState::Previewing) return;
    if (surface_) surface_->setVideoFrame(frame);
    emit updateVideoFrame(frame);
    if (camera_ && !camera_->can(Capability::HdrInAllFormats)) followHdr();
}

/// The first model has no HDR in 4K and at 60 frames a second.
void CameraPreviewer::followHdr() {
    constexpr int kFastRate = 60;
    constexpr int kTolerance = 5;
    const bool fast = std::abs(frameRate_.count() - kFastRate) <= kTolerance;
    update(enableHDR_, !fast && !is4k(), &CameraPreviewer::enableHDRChanged);
}

int CameraPreviewer::recordFormatIndex() const {
    return static_cast<int>(recordFormats().indexOf(AppSettings::instance()->recordFormat()));
}

void CameraPreviewer::setRecordFormatIndex(int index) {
    if (index >= 0 && index < recordFormats().size())
        AppSettings::instance()->setRecordFormat(recordFormats()[index]);
}

void CameraPreviewer::capturePic() {
    const QVideoFrame frame = stream_.latestFrame();
    if (state_ != PreviewState::Previewing || !frame.isValid()) {
        LOG_E() << "camera is not previewing now, cannot capture";
        return;
    }
    const QString folder = AppSettings::instance()->capturePath();
    helpers_.start([this, frame, folder, moment = QDateTime::currentDateTime()] {
        auto file = newMediaFile(folder, moment, "JPG");
        if (file && !saveVideoFrame(frame, *file)) file.reset();
        QMetaObject::invokeMethod(
            this, [this, folder, file] { onPhotoTaken(folder, file); }, Qt::QueuedConnection);
    });
}

QString CameraPreviewer::GenerateThumbnails(const QString& path) const {
    return saveThumbnail(stream_.latestFrame(), path) ? path : QString();
}

void CameraPreviewer::showFolder(const QString& folder) const {
    if (!platform::desktop::open(QUrl::fromLocalFile(folder).toEncoded().toStdString()))
        LOG_W() << "failed to open the folder " << folder;
}

/// There is no file when the photo couldn't be saved.
void CameraPreviewer::onPhotoTaken(const QString& folder, const std::optional<QString>& file) {
    const bool saved = file.has_value();
    update(toastDesc_, saved ? folder : KorTranslator::instance()->translateText("video_screen_error"),
           &CameraPreviewer::toastDescChanged);
    emit captureFinished(saved);
    const qint64 kilobytes = saved ? QFileInfo(*file).size() / 1000 : 0;
    events_.report("click_screenshot", {{"file_size", float(kilobytes + 5) / 1000}, {"success", saved}});
}

}  // namespace Webcam

#include "moc_camera_previewer.cpp"
