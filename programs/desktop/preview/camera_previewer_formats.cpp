#include "desktop/camera/camera_korva.h"
#include "desktop/camera/device/camera_monitor.h"
#include "desktop/camera/motion/video_modes.h"
#include "desktop/camera/sound/camera_sound.h"
#include "desktop/common/kor_translator.h"
#include "desktop/common/log.h"
#include "desktop/preview/camera_previewer.h"

namespace Webcam {

void CameraPreviewer::setCurFormat(const QString& name) {
    if (resolutionSwitching() || !camera_) return;
    if (followsCall()) {
        records_.store(record_.get(), &VirtualCamParam::format_id, name.toStdString());
        return;
    }
    LOG_I() << "old format name:" << curFormat() << " ->new format name: " << name;
    const bool changed = formats_.select(name);
    const ViewData format = currentViewData();
    if (changed) {
        if (format.is4K()) emit ultraHdChosen();
        if (format.is4K() && camera_->horizontalCorrectionChecked()) emit horizontalCorrectionCloseToast();
        recording_.stop(FinishRecordReason::Default);  // A file has one size.
        records_.store(record_.get(), &VirtualCamParam::format_id, format.name.toStdString());
        follow();
        warnOfRate();
    }
    if (format.name == "1920x1080P60") {
        update(toastDesc_, "1080P 60F " + KorTranslator::instance()->translateText("doesn`t support HDR"),
               &CameraPreviewer::toastDescChanged);
        if (!camera_->can(Capability::HdrInAllFormats)) emit hdrUnavailable();
    }
    tellFormat();
}

void CameraPreviewer::switchHorizontalVertical() {
    setCurFormat(formats_.turnedFormat());
}

void CameraPreviewer::saveCurrentFormatWithVertical() {
    if (!record_) return;
    const QString upright = uprightFormatName(QString::fromStdString(record_->format_id));
    records_.store(record_.get(), &VirtualCamParam::format_id, upright.toStdString());
    LOG_I() << "new format type: " << upright;
}

/// Offers what the camera can do, and selects the wanted format. `streams`: the camera has it already.
void CameraPreviewer::offerFormats(const ViewData& wanted, bool streams) {
    const bool extra = camera_->can(Capability::ExtraFormats);
    const bool upright = camera_->enableVerticalMode();
    const FormatCaps caps{.extraFormats = extra,
                          .highFrameRates = upright || camera_->can(Capability::HighFrameRates),
                          .enableVerticalMode = upright,
                          .upright1080 = extra ? wanted.width == 1080 : camera_->supportSmartAdjustment(),
                          .supports4K30 = camera_->can(Capability::UltraHd30),
                          .lowResolution = camera_->lowResolution()};
    const int rate = isVirtual_ ? std::min(wanted.frameRate, kVirtualRate) : wanted.frameRate;
    const QString slower = makeViewData(wanted.width, wanted.height, rate).name;
    const bool exists = formatByName(slower).name == slower;
    formats_.offer(caps, exists ? slower : wanted.name, streams ? std::optional(wanted) : std::nullopt);
    tellFormat();
}

/// The camera has other formats as soon as it has taken the setting that brings them. Most cameras restart
/// for that, but the menu doesn't count on it.
void CameraPreviewer::offerFormatsAnew() {
    camera_->monitor().perform({.ended = [this, changed = camera_.get()](const QStringList&) {
        if (changed != camera_.get()) return;
        takeDueFormat();
        follow();
    }});
}

ViewData CameraPreviewer::chosenFormat() const {
    return record_ ? formatByName(QString::fromStdString(record_->format_id)) : ViewData();
}

/// The user's rate comes back with the camera's own stream.
void CameraPreviewer::warnOfRate() {
    const int chosen = chosenFormat().frameRate;
    if (isVirtual_ && chosen > kVirtualRate) emit closeHighFrameToast(QString::number(chosen));
}

/// Once nothing needs the virtual camera any more, who has chosen more frames a second than it has gets the
/// camera's own picture back.
void CameraPreviewer::followEffects() {
    if (recording_.isActive()) return;  // It keeps the picture that it has.
    const bool hasThem = camera_ && (records_.backgroundOf(*record_).hidesRoom() ||
                                     record_->overlay_enabled || record_->any() || camera_->smartWhiteMode());
    const bool ended = std::exchange(hadEffects_, hasThem) && !hasThem;
    if (ended && chosenFormat().frameRate > kVirtualRate)
        records_.store(record_.get(), &VirtualCamParam::use_virtual, false);
}

/// The user's own format comes back after a call, and after another program has had the camera in its own.
void CameraPreviewer::followFormat() {
    const auto ofCall = formatOfCall(facts());
    const bool callIsNew = ofCall ? !followsCall() || !ofCall->sameMode(currentViewData()) : followsCall();
    const bool reopens = !followed_ && dueStream(facts());
    const bool wasVirtual = std::exchange(isVirtual_, showsVirtualCamera(facts()));
    if (isVirtual_ != wasVirtual || callIsNew || reopens) takeDueFormat();
    if (isVirtual_ == wasVirtual) return;
    LOG_I() << "[test virtual] setVirtual " << isVirtual_;
    emit isVirtualChanged();
    warnOfRate();
}

void CameraPreviewer::takeDueFormat() {
    const auto ofCall = formatOfCall(facts());
    own_.callsFormat = ofCall.has_value();
    if (camera_) offerFormats(ofCall.value_or(chosenFormat()), /*streams=*/followsCall());
}

void CameraPreviewer::tellFormat() {
    const ViewData format = currentViewData();
    setVertical(format.isUpright());
    emit curFormatChanged();
    emit selectShowNameChanged();
    emit is4kChanged();
    emit is4kVerticalChanged();
}

void CameraPreviewer::setVertical(bool vertical) {
    update(isVerticalResolution_, vertical, &CameraPreviewer::isVerticalResolutionChanged);
    tellCamera();
    // The camera looks down at the desk only for a landscape picture.
    if (vertical && camera_ && camera_->deskViewMode()) camera_->modes().send(VideoMode::Normal);
}

void CameraPreviewer::followAudioMode(const ViewData& format) {
    if (!camera_->can(Capability::AudioCaptureMode) && !camera_->can(Capability::SoundWall)) return;
    const QString tip = camera_->sound().GetResolutionText(format.name);
    if (!tip.isEmpty()) emit vertical4k30SupportAudioMode(tip);
}

void CameraPreviewer::forgetFormat() {
    formats_.select(kDefaultFormat);
    tellFormat();
}

void CameraPreviewer::followCamera() {
    isVirtual_ = showsVirtualCamera(facts());
    update(enableHDR_, camera_->can(Capability::HdrInAllFormats), &CameraPreviewer::enableHDRChanged);
    connect(camera_.get(), &CameraKorva::videoAuxdataChanged, this,
            [this](VideoMode, const uvc::VideoModeAuxiliaryData& report) {
                if (report.flag_bit13) questions_.askFormat();
            });
    connect(camera_.get(), &CameraKorva::forcedVerticalChanged, this,
            [this] { setVertical(camera_->forcedVertical()); });
    connect(camera_.get(), &CameraKorva::videoModeChanged, this, &CameraPreviewer::follow);
    connect(camera_.get(), &CameraKorva::verticalModeChanged, this, &CameraPreviewer::offerFormatsAnew);
    connect(camera_.get(), &CameraKorva::lowResolutionChanged, this, &CameraPreviewer::offerFormatsAnew);
    takeDueFormat();
    emit isVirtualChanged();
}

/// The camera streams in another format than the user knows of, because another program set it up so.
void CameraPreviewer::followStream(const ViewData& format) {
    if (resolutionSwitching() || format.sameMode(streamed_)) return;
    LOG_I() << "the camera streams " << format.name;
    streamed_ = format;
    followAudioMode(format);
    if (isVirtual_) return;  // The service has chosen it, and tells what comes out.
    // A file has one size. The format that the user has just chosen is the one of the recording already.
    if (!format.sameMode(currentViewData())) recording_.breakOff("recording_stop_tip_because_format");
    own_.strangePortrait = format.isUpright() && !camera_->enableVerticalMode();
    if (own_.strangePortrait) {
        setVertical(true);
    } else {
        // A preview that waits for the camera opens in the user's own format.
        offerFormats(own_.stream == PreviewState::PreviewOccupied ? currentViewData() : format, true);
    }
    follow();
}

}  // namespace Webcam
