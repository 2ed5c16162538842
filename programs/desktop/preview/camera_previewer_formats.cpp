#include "desktop/common/kor_translator.h"
#include "desktop/common/log.h"
#include "desktop/preview/camera_previewer.h"

namespace Webcam {

void CameraPreviewer::setCurFormat(const QString& name) {
    if (resolutionSwitching_ || !camera_) return;
    LOG_I() << "old format name:" << curFormat() << " ->new format name: " << name;
    const bool changed = formats_.select(name, formatCaps(currentViewData()));
    const ViewData format = currentViewData();
    if (changed) {
        if (format.is4K() && camera_->horizontalCorrectionChecked()) emit horizontalCorrectionCloseToast();
        memory_.setCurrentFormatName(format.name);
        if (!resetting_) startPreview();
    }
    if (format.name == "1920x1080P60") {
        update(toastDesc_, "1080P 60F " + KorTranslator::instance()->translateText("doesn`t support HDR"),
               &CameraPreviewer::toastDescChanged);
    }
    tellFormat();
}

void CameraPreviewer::switchHorizontalVertical() {
    setCurFormat(formats_.turnedFormat());
}

FormatCaps CameraPreviewer::formatCaps(const ViewData& wanted) const {
    const bool upright = camera_->enableVerticalMode();
    FormatCaps caps{.extraFormats = camera_->can(Capability::ExtraFormats),
                    .highFrameRates = upright || camera_->can(Capability::HighFrameRates),
                    .enableVerticalMode = upright,
                    .supports4K30 = camera_->IsFirmwareAboveBaseline(),
                    .lowResolution = camera_->lowResolution()};
    if (!caps.extraFormats) {
        caps.upright1080 = camera_->supportSmartAdjustment();
    } else {
        caps.upright1080 = wanted.width == 1080;
    }
    return caps;
}

/// Offers what the camera can do, and selects the wanted format. `streams`: the camera has it already.
void CameraPreviewer::offerFormats(const ViewData& wanted, bool streams) {
    const FormatCaps caps = formatCaps(wanted);
    formats_.build(caps, streams ? std::optional(wanted) : std::nullopt);
    QString name = wanted.name;
    if (isVirtual_ && wanted.frameRate > kVirtualRate) {
        const ViewData slower = makeViewData(wanted.width, wanted.height, kVirtualRate);
        if (formats_.lookup(slower.name)) name = slower.name;
    }
    formats_.select(name, caps);
    tellFormat();
}

/// The camera has other formats now. Most cameras restart for that, but the menu doesn't count on it.
void CameraPreviewer::offerFormatsAnew() {
    const ViewData before = currentViewData();
    offerFormats(before, false);
    if (previewing() && !before.sameMode(currentViewData())) startPreview();
}

void CameraPreviewer::tellFormat() {
    setVertical(currentViewData().isUpright());
    emit curFormatChanged();
    emit selectShowNameChanged();
    emit is4kChanged();
}

void CameraPreviewer::setVertical(bool vertical) {
    update(isVerticalResolution_, vertical, &CameraPreviewer::isVerticalResolutionChanged);
    tellCamera();
}

void CameraPreviewer::noteOrientation(const ViewData& format) {
    setVertical(format.isUpright());
    update(is4kVertical_, format.name == "2176x3840P30", &CameraPreviewer::is4kVerticalChanged);
}

void CameraPreviewer::followAudioMode(const ViewData& format) {
    if (!camera_->can(Capability::AudioCaptureMode) && !camera_->can(Capability::SoundWall)) return;
    const QString tip = camera_->sound().GetResolutionText(format.name);
    if (!tip.isEmpty()) emit vertical4k30SupportAudioMode(tip);
}

void CameraPreviewer::followCamera() {
    connect(camera_.get(), &CameraKorva::videoAuxdataChanged, this,
            [this](VideoMode, const uvc::VideoModeAuxiliaryData& report) {
                if (report.flag_bit13) checkStreamFormat();
            });
    connect(camera_.get(), &CameraKorva::forcedVerticalChanged, this,
            [this] { setVertical(camera_->forcedVertical()); });
    connect(camera_.get(), &CameraKorva::verticalModeChanged, this, &CameraPreviewer::offerFormatsAnew);
    connect(camera_.get(), &CameraKorva::lowResolutionChanged, this, &CameraPreviewer::offerFormatsAnew);
    accessCheck_.start();
    // Cameras with newer firmware report by themselves when another program changes their format.
    if (!camera_->supportFirmwarePresetCheck()) streamCheck_.start();
}

void CameraPreviewer::checkStreamFormat() {
    if (!resolutionSwitching_ && state_ != PreviewState::PreviewNull) questions_.askFormat();
}

/// The camera streams in another format than the user knows of, because another program set it up so.
void CameraPreviewer::followStream(ViewData format) {
    if (resolutionSwitching_) return;
    if (isVirtual_)
        format = makeViewData(format.width, format.height, std::min(format.frameRate, kVirtualRate));
    if (format.sameMode(streamed_)) return;
    LOG_I() << "the camera streams " << format.name;
    streamed_ = format;
    // A file has one size. The format that the user has just chosen is the one of the recording already.
    const bool foreign = !format.sameMode(currentViewData());
    if (foreign) endRecording(FinishRecordReason::Default);
    noteOrientation(format);
    followAudioMode(format);
    if (format.isUpright() && !camera_->enableVerticalMode()) {
        setState(PreviewState::PreviewVirtualStreamNotSupport);
        return;
    }
    const bool reopen = foreign || state_ == PreviewState::PreviewVirtualStreamNotSupport;
    offerFormats(format, true);
    if (!reopen || resetting_) return;
    if (closedByUser_ || !mainWindowShown_) {
        setState(PreviewState::PreviewClosed);
    } else {
        startPreview();
    }
}

}  // namespace Webcam
