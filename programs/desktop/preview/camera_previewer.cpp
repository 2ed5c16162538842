#include "desktop/preview/camera_previewer.h"

#include <QFileInfo>
#include <QMetaEnum>
#include <QUrl>
#include <chrono>

#include "desktop/common/app_settings.h"
#include "desktop/common/kor_translator.h"
#include "desktop/common/log.h"
#include "desktop/preview/media_file.h"
#include "desktop/preview/video_frames.h"
#include "platform/system/clock.h"
#include "platform/system/desktop_shell.h"

namespace Webcam {
namespace {

using namespace std::chrono_literals;

constexpr auto kOpeningLimit = 10s;
constexpr auto kStreamCheckInterval = 2s;
constexpr auto kAccessCheckInterval = 1s;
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
    followAnswers();
    followRecording();
    prepareTimers();
}

CameraPreviewer::~CameraPreviewer() = default;

void CameraPreviewer::followStreams() {
    connect(&stream_, &Previewer::previewerStateChanged, this, [this](PreviewState state) {
        const PreviewState before = std::exchange(facts_.stream, state);
        // Also before its first picture: a plug often loses contact once more.
        if (state == PreviewState::PreviewClosed && before != state) onStreamLost();
        follow();
    });
    connect(&stream_, &Previewer::updateVideoFrame, this, &CameraPreviewer::showFrame);
    connect(&stream_, &Previewer::captureStalled, this, [this] {
        recording_.recorder().stop(media::RecorderError::CameraDisconnected);
        giveUpStream();
        emit streamLocked();
    });
    const auto record = [this](const auto& picture, const VideoSourceInfo& source) {
        recording_.recorder().add(picture, source);
    };
    connect(&stream_, &Previewer::videoFrameProduced, &stream_, record, Qt::DirectConnection);
    connect(&stream_, &Previewer::videoPacketProduced, &stream_, record, Qt::DirectConnection);
    connect(this, &CameraPreviewer::preventRepeateOpen, this, [this] { facts_.leftCall = true; });
    // Queued, because who saves a record may be in the middle of a change.
    connect(&records_, &VirtualCamParams::saved, this, &CameraPreviewer::follow, Qt::QueuedConnection);
}

void CameraPreviewer::followAnswers() {
    connect(&questions_, &StreamQuestions::formatTold, this, &CameraPreviewer::followStream);
    connect(&questions_, &StreamQuestions::otherProgramsTold, this, &CameraPreviewer::describe);
    connect(&questions_, &StreamQuestions::sharingTold, this, [this](bool shared) {
        camera_->setProperty("allowMultiAppAccess", shared);
        accessCheck_.start();  // Only now, or questions would pile up before a silent camera.
    });
}

void CameraPreviewer::prepareTimers() {
    const auto limit = [](QTimer& timer, std::chrono::microseconds time) {
        timer.setInterval(
            std::chrono::duration_cast<std::chrono::milliseconds>(platform::clock::onMachine(time)));
    };
    limit(opening_, kOpeningLimit);
    limit(streamCheck_, kStreamCheckInterval);
    limit(accessCheck_, kAccessCheckInterval);
    opening_.setSingleShot(true);
    accessCheck_.setSingleShot(true);
    connect(&opening_, &QTimer::timeout, this, [this] {
        LOG_W() << "no picture came, closing the preview";
        giveUpStream();
    });
    connect(&streamCheck_, &QTimer::timeout, this, &CameraPreviewer::checkStreamFormat);
    connect(&accessCheck_, &QTimer::timeout, this, [this] {
        if (facts_.closedByUser) questions_.askSharing();
    });
}

void CameraPreviewer::followRecording() {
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
    const VirtualCamParam last =
        records_.savedParam(QString::fromStdString(camera.record.display_name), camera.serial);
    if (camera_ || last.use_virtual) return;
    facts_.cameraName = camera.record.friendly_name;
    facts_.cameraPath = camera.record.display_name;
    facts_.closedByUser = last.previewSwitch;
    facts_.wantsVirtual = false;
    facts_.format = formatByName(QString::fromStdString(last.format_id));
    follow();
}

void CameraPreviewer::setCamera(const std::shared_ptr<CameraKorva>& camera) {
    recording_.stop(FinishRecordReason::CameraDisconnected);
    if (camera_) {
        camera_->disconnect(this);
        camera_->setPreview({});
    }
    camera_ = camera;
    record_ = camera ? records_.GetParam(camera->devicePath(), camera->serialNum()) : nullptr;
    questions_.setCamera(camera);
    streamCheck_.stop();
    accessCheck_.stop();
    facts_.cameraPath = camera ? camera->deviceRecord().display_name : std::string();
    facts_.neededByFeature = facts_.resetting = facts_.strangePortrait = facts_.effects = false;
    camera_ ? followCamera() : forgetFormat();
    streamed_ = currentViewData();
    if (camera_ && is4kVertical()) followAudioMode(streamed_);
    startPreview();
    state_ == PreviewState::Previewing ? tellState() : describe({});  // Its picture may have come first.
    // Another program may have the camera, in another format than the remembered one.
    if (!followed_) checkStreamFormat();
    emit cameraChanged();
}

void CameraPreviewer::setVideoSurface(QVideoSink* surface) {
    if (surface == surface_) return;
    if (surface_) surface_->setVideoFrame({});
    surface_ = surface;
    facts_.shown = surface != nullptr;
    if (!surface) facts_.neededByFeature = false;
    emit videoSurfaceChanged();
    follow();
}

void CameraPreviewer::openPreviewByUser() {
    LOG_I() << "open preview by user";
    facts_.closedByUser = false;
    records_.store(record_.get(), &VirtualCamParam::previewSwitch, false);
    startPreview();
}

void CameraPreviewer::closePreviewByUser() {
    LOG_I() << "close preview by user";
    facts_.closedByUser = true;
    facts_.neededByFeature = false;
    streamFailed_ = false;
    records_.store(record_.get(), &VirtualCamParam::previewSwitch, true);
    accessCheck_.start();
    follow();
}

void CameraPreviewer::setVirtualImp(bool enable, bool keepPresetSelection) {
    if (enable && !facts_.virtualCameraInstalled) {
        emit isVirtualChanged();  // Also without a change: the user's switch has to fall back.
        return;
    }
    facts_.wantsVirtual = enable;
    facts_.leftCall = !enable;
    if (!enable) emit virtualStreamDeclined();
    records_.store(record_.get(), &VirtualCamParam::use_virtual, enable);
    if (enable != isVirtual_) {
        if (recording_.isActive()) {
            stopRecording();
            emit recordErrorOccurred("recording_stop_tip_because_virtual_camera");
        }
        if (camera_ && !keepPresetSelection) emit camera_->presetSceneCancelSelected();
    }
    follow();
}

void CameraPreviewer::setVirtualCameraInstalled(bool installed) {
    facts_.virtualCameraInstalled = installed;
    follow();
}

void CameraPreviewer::setService(const ServiceFacts& service) {
    const ServiceFacts before = std::exchange(facts_.service, service);
    if (!service.running) facts_.leftCall = false;
    // A recording keeps the picture that it has, until it ends.
    if (before.inCall && isVirtual_ && recording_.isActive()) {
        facts_.service.inCall = true;
        if (!service.running) facts_.service.picture = before.picture;
    }
    if (isVirtual_ && facts_.service.pictureOfCall() != before.pictureOfCall()) takeDueFormat();
    if (service.running != before.running) emit virtualStatusChanged();
    follow();
}

bool CameraPreviewer::openVirtualCamera() {
    if (previewing()) return true;
    if (!camera_ || !facts_.feedsVirtualCamera) return false;
    uvc::UVCDeviceStatus status;
    const bool inUse = camera_->link().vendor->GetDeviceStatus(status) && status.streaming;
    if (inUse && !facts_.service.running) return false;  // Only the service would share it.
    facts_.neededByFeature = true;
    startPreview();
    return true;
}

void CameraPreviewer::ResetPreviewerSettings() {
    if (!camera_) return;
    facts_.resetting = true;
    facts_.wantsVirtual = false;
    records_.store(record_.get(), &VirtualCamParam::use_virtual, false);
    follow();
    setCurFormat(kDefaultFormat);
    AppSettings::instance()->setRecordFormat("mp4");
}

void CameraPreviewer::resetPreviewer() {
    facts_.resetting = false;
    startPreview();
}

// What follows from it

/// Opens or closes the stream if another one is due than before, and tells what has changed.
void CameraPreviewer::follow() {
    followEffects();
    facts_.recording = recording_.isActive();
    facts_.joinedCall = joinsCall(facts_);
    if (showsVirtualCamera(facts_) != isVirtual_) {
        isVirtual_ = !isVirtual_;
        LOG_I() << "[test virtual] setVirtual " << isVirtual_;
        takeDueFormat();
        emit isVirtualChanged();
        warnOfRate();
    }
    update(virtualPicture_, pictureOfVirtualCamera(facts_), &CameraPreviewer::virtualPictureChanged);
    const auto due = dueStream(facts_);
    if (const auto before = std::exchange(followed_, due); before != due) due ? open(*due, before) : close();
    setState(shownState(facts_));
}

void CameraPreviewer::startPreview() {
    if (facts_.stream == PreviewState::PreviewClosed) followed_.reset();
    follow();
}

void CameraPreviewer::open(const CaptureParams& due, const std::optional<CaptureParams>& before) {
    const bool sameShape = before && (before->width < before->height) == (due.width < due.height);
    if (recording_.isActive() && !(sameShape && recording_.takesOtherStreams())) {
        stopRecording();
        emit recordErrorOccurred("recording_stop_tip_because_call");
    }
    streamFailed_ = false;
    facts_.stream = PreviewState::PreviewNull;
    facts_.service.occupied = false;  // It may have been this preview that had the camera.
    opening_.start();
    emit resolutionSwitchingChanged();
    stream_.startCapture(due);
}

void CameraPreviewer::close() {
    recording_.stop(FinishRecordReason::Default);
    facts_.stream = PreviewState::PreviewClosing;
    setState(PreviewState::PreviewClosing);
    if (surface_) surface_->setVideoFrame({});
    emit updateVideoFrame({});
    stream_.stopCapture();
    facts_.stream = PreviewState::PreviewClosed;
}

void CameraPreviewer::closePreview(bool close_app) {
    LOG_I() << "close Preview";
    if (close_app) finishRecording(FinishRecordReason::AppClosed);
    close();
    setState(shownState(facts_));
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
        if (camera_ && camera_ == lost.lock() && facts_.stream == PreviewState::PreviewClosed) startPreview();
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
        // Another program may have had the camera, in a format of its own.
        if (camera_ && !currentViewData().sameMode(facts_.format)) offerFormats(facts_.format, false);
        checkStreamFormat();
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
    camera_->setPreview({.opening = state_ == PreviewState::PreviewNull,
                         .previewing = state_ == PreviewState::Previewing,
                         .vertical = isVerticalResolution_});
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

void CameraPreviewer::startRecording() {
    awaitEffects();
    recording_.start();
}

void CameraPreviewer::continueRecording() {
    awaitEffects();
    recording_.resume();
}

void CameraPreviewer::awaitEffects() {
    recordedFrom_ = Previewer::kNever;
    ++beginnings_;
    isVirtual_ ? emit virtualRecordingBegins(beginnings_) : takePictures(beginnings_);
}

void CameraPreviewer::takePictures(int beginning) {
    constexpr std::int64_t kFrameTime = 1000 / kVirtualRate;  // The picture before may still be on its way.
    if (beginning == beginnings_) recordedFrom_ = media::CameraStream::now() + kFrameTime;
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
