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
#include "desktop/preview/virtual_sources.h"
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

CameraPreviewer::CameraPreviewer(PreviewMemory& memory, const AudioZeruzezera& microphones, QObject* parent)
    : PropertyOwner(parent),
      memory_(memory),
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
    connect(&session_.previewer(), &Previewer::previewerStateChanged, this, [this](PreviewState state) {
        // Also before its first picture: a plug often loses contact once more.
        const bool lost = state == PreviewState::PreviewClosed && state_ != PreviewState::PreviewClosed;
        if (state != PreviewState::PreviewOccupied || !serviceMayHoldCamera_) setState(state);
        if (lost) reopenLostStream();
    });
    connect(&session_.previewer(), &Previewer::updateVideoFrame, this, &CameraPreviewer::showFrame);
    connect(&session_.previewer(), &Previewer::captureStalled, this, [this] {
        if (resolutionSwitching_) return;  // Another stream is on its way.
        giveUpStream();
        emit streamLocked();
    });
    connect(this, &CameraPreviewer::previewStartedResync, this, &CameraPreviewer::onPreviewStartedResync);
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
        if (closedByUser_) questions_.askSharing();
    });
}

/// Unlike stopRecording() it has no complaint when nothing is recorded.
void CameraPreviewer::endRecording(FinishRecordReason reason) {
    if (recording_.isActive()) stopRecording(reason);
}

void CameraPreviewer::followRecording() {
    connect(&recording_, &VideoRecording::stateChanged, this, &CameraPreviewer::recorderStateChanged);
    connect(&recording_, &VideoRecording::stateChanged, this, [this] {
        if (recorderIdle() && std::exchange(restartAfterRecording_, false)) startPreview();
    });
    connect(&recording_, &VideoRecording::microphoneLost, this, [this] { restartAfterRecording_ = true; });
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

void CameraPreviewer::setCamera(const std::shared_ptr<CameraKorva>& camera) {
    endRecording(FinishRecordReason::CameraDisconnected);
    if (camera_) {
        camera_->disconnect(this);
        camera_->setPreview({});
    }
    camera_ = camera;
    questions_.setCamera(camera);
    openedForFeature_ = false;
    resetting_ = false;
    streamFailed_ = false;
    streamCheck_.stop();
    accessCheck_.stop();
    if (camera_) {
        closedByUser_ = memory_.previewSwitch();
        isVirtual_ =
            memory_.useVirtual() && memory_.hasVirtualCamera() && camera_->can(Capability::VirtualCamera);
        update(enableHDR_, camera_->can(Capability::HdrInAllFormats), &CameraPreviewer::enableHDRChanged);
        followCamera();
        offerFormats(formatByName(memory_.currentFormatName()), false);
        emit isVirtualChanged();
    }
    streamed_ = currentViewData();
    noteOrientation(camera_ ? streamed_ : ViewData());
    if (is4kVertical_) followAudioMode(streamed_);
    if (camera_ && !closedByUser_) {
        startPreview();
    } else {
        closePreview();
        // Another program may have the camera, in another format than the remembered one.
        checkStreamFormat();
    }
    emit cameraChanged();
}

void CameraPreviewer::setVideoSurface(QVideoSink* surface) {
    if (surface == surface_) return;
    if (surface_) {
        surface_->setVideoFrame({});
        if (state_ != PreviewState::PreviewOccupied) closePreview();
    }
    surface_ = surface;
    emit videoSurfaceChanged();
    if (camera_ && surface_ && !resolutionSwitching_ && state_ != PreviewState::Previewing) startPreview();
}

void CameraPreviewer::setMainWindowShown(bool shown) {
    if (std::exchange(mainWindowShown_, shown) == shown) return;
    if (!shown) {
        closePreview();
    } else if (camera_ && surface_) {
        startPreview();
    }
}

void CameraPreviewer::startPreview() {
    LOG_V() << "start render";
    if (!camera_) {
        LOG_I() << "current camera is nullptr";
        return;
    }
    if (openedForFeature_) return openStream();
    if (closedByUser_) {
        LOG_W() << "previewer is closed by user, shouldn`t open preview!";
        return;
    }
    if (!mainWindowShown_) {
        LOG_W() << "previewer is not in main window mode, shouldn`t open preview!";
        return;
    }
    openStream();
}

void CameraPreviewer::openStream() {
    update(resolutionSwitching_, true, &CameraPreviewer::resolutionSwitchingChanged);
    streamFailed_ = false;
    opening_.start();
    if (isVirtual_ && !memory_.checkVirtualCameraInstalled())
        update(isVirtual_, false, &CameraPreviewer::isVirtualChanged);
    const ViewData format = currentViewData();
    setVertical(format.isUpright());
    session_.previewer().startCapture(
        {.deviceName = isVirtual_ ? "Korvel Virtual Camera" : camera_->deviceRecord().friendly_name,
         .devicePath = camera_->deviceRecord().display_name,
         .width = format.width,
         .height = format.height,
         .fps = isVirtual_ ? std::min(format.frameRate, kVirtualRate) : format.frameRate,
         .isVirtual = isVirtual_});
}

void CameraPreviewer::closePreview(bool close_app) {
    LOG_I() << "close Preview";
    if (close_app) recording_.finish();
    openedForFeature_ = false;
    setState(PreviewState::PreviewClosing);
    if (surface_) surface_->setVideoFrame({});
    emit updateVideoFrame({});
    session_.previewer().stopCapture();
    setState(PreviewState::PreviewClosed);
    if (close_app) helpers_.waitForDone();  // The preview's last event belongs before the program's.
}

void CameraPreviewer::giveUpStream() {
    streamFailed_ = true;
    closePreview();
}

/// A camera that is plugged in again at once never leaves the list, so nothing else would start its preview.
void CameraPreviewer::reopenLostStream() {
    if (!camera_) return;
    QTimer::singleShot(kReopeningDelay, this, [this, lost = std::weak_ptr(camera_)] {
        const bool stillOff = state_ == PreviewState::PreviewClosed && !resolutionSwitching_ && !resetting_;
        if (stillOff && camera_ == lost.lock()) startPreview();
    });
}

void CameraPreviewer::openPreviewByUser() {
    LOG_I() << "open preview by user";
    closedByUser_ = false;
    memory_.setPreviewSwitch(false);
    startPreview();
}

void CameraPreviewer::closePreviewByUser() {
    LOG_I() << "close preview by user";
    closedByUser_ = true;
    streamFailed_ = false;
    memory_.setPreviewSwitch(true);
    accessCheck_.start();
    closePreview();
}

void CameraPreviewer::setVirtualImp(bool enable, bool keepPresetSelection) {
    if (enable && !memory_.checkVirtualCameraInstalled()) {
        isVirtual_ = false;
        emit isVirtualChanged();  // Also without a change: the user's switch has to fall back.
        return;
    }
    if (!enable) emit virtualStreamDeclined();
    if (std::exchange(isVirtual_, enable) == enable) return;
    LOG_I() << "[test virtual] setVirtual " << enable;
    if (camera_) {
        memory_.setUseVirtual(enable);
        if (!keepPresetSelection) emit camera_->presetSceneCancelSelected();
        offerFormats(currentViewData(), false);
    }
    emit isVirtualChanged();
    if (!recording_.isActive()) return startPreview();
    restartAfterRecording_ = true;
    stopRecording();
}

void CameraPreviewer::setVirtualStreamOccupied(bool occupied) {
    if (state_ == PreviewState::PreviewClosed || state_ == PreviewState::PreviewClosing) return;
    if (occupied) {
        setState(PreviewState::PreviewVirtualStreamOccupied);
    } else if (state_ == PreviewState::PreviewVirtualStreamOccupied) {
        setState(PreviewState::Previewing);
    }
}

void CameraPreviewer::setServiceMayHoldCamera(bool may) {
    const bool ends = std::exchange(serviceMayHoldCamera_, may) && !may;
    if (ends && !isVirtual_ && state_ == PreviewState::PreviewNull &&
        session_.previewer().state() == PreviewState::PreviewOccupied)
        setState(PreviewState::PreviewOccupied);
}

bool CameraPreviewer::openVirtualCamera() {
    if (previewing()) return true;
    if (!camera_ || !virtualCameraHasSource()) return false;
    openedForFeature_ = true;
    openStream();
    return true;
}

void CameraPreviewer::ResetPreviewerSettings() {
    if (!camera_) return;
    resetting_ = true;
    memory_.setUseVirtual(false);
    update(isVirtual_, false, &CameraPreviewer::isVirtualChanged);
    setCurFormat(kDefaultFormat);
    AppSettings::instance()->setRecordFormat("mp4");
}

void CameraPreviewer::resetPreviewer() {
    resetting_ = false;
    startPreview();
}

void CameraPreviewer::setState(PreviewState state) {
    if (state_ == state) return;
    if (state == PreviewState::PreviewNull) {
        opening_.start();
    } else {
        opening_.stop();
        update(resolutionSwitching_, false, &CameraPreviewer::resolutionSwitchingChanged);
    }
    state_ = state;
    describe({});
    tellCamera();
    if (state == PreviewState::Previewing) {
        checkStreamFormat();
        emit previewStartedResync();
    } else if (state == PreviewState::PreviewOccupied ||
               state == PreviewState::PreviewVirtualStreamOccupied) {
        questions_.askOtherPrograms();
    }
    LOG_I() << "preview state changed to : "
            << QMetaEnum::fromType<PreviewState>().valueToKey(static_cast<int>(state));
    emit stateChanged();
    emit curFormatChanged();
}

void CameraPreviewer::onPreviewStartedResync() {
    QTimer::singleShot(kModeCheckDelay, this, [this] {
        if (camera_) camera_->modes().updateVideoMode();
    });
}

/// Says why there is no picture.
void CameraPreviewer::describe(const QStringList& otherPrograms) {
    const PreviewNotice notice = noticeOf({.state = state_,
                                           .camera = camera_.get(),
                                           .streamFailed = streamFailed_,
                                           .otherPrograms = otherPrograms});
    update(notice_.use, notice.use, &CameraPreviewer::previewStreamUseDescChanged);
    update(notice_.useArgument, notice.useArgument, &CameraPreviewer::previewStreamUseDescArgChanged);
    update(notice_.main, notice.main, &CameraPreviewer::previewStreamMainDescChanged);
}

void CameraPreviewer::tellCamera() {
    if (!camera_) return;
    const bool closed = state_ == PreviewState::PreviewClosed || state_ == PreviewState::PreviewClosing;
    camera_->setPreview({.opened = !closed,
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

void CameraPreviewer::capturePic() {
    const QVideoFrame frame = session_.previewer().latestFrame();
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
