#include "desktop/virtual_camera/virtual_camera_zeruzezera.h"

#include <QFileInfo>
#include <QQmlEngine>

#include "desktop/camera/camera_korva.h"
#include "desktop/common/app_settings.h"
#include "desktop/common/event_tracker.h"
#include "desktop/common/log.h"
#include "desktop/virtual_camera/backgrounds/builtin_backgrounds.h"
#include "desktop/virtual_camera/settings/virtual_camera_info.h"
#include "effects/system_contex.h"
#include "vcam/pipe_exchange.h"
#include "vcam/virtual_camera_message.pb.h"

namespace Webcam {
namespace {

using Self = VirtualCameraZeruzezera;

void logBeauty(const VirtualCameraInfo& info) {
    LOG_I() << "info.beauty_info.name: " << info.beauty_name
            << ", info.beauty_info.insensity: " << info.beauty_intensity
            << ", info.beauty_template_info.name: " << info.beauty_template_name
            << ", info.beauty_template_info.whiten: " << info.whiten
            << ", info.beauty_template_info.smooth: " << info.smooth
            << ", info.beauty_template_info.clear: " << info.clear;
}

/// "1920x1080P30" becomes "1088x1920P30": the cameras pad the short side. Upright names stay as they are.
QString uprightFormatName(const QString& name) {
    static const QMap<int, int> padded{{2160, 2176}, {1080, 1088}, {720, 736}};
    const QStringList sizeAndRate = name.split('P');
    const QStringList size = sizeAndRate.front().split('x');
    if (sizeAndRate.size() != 2 || size.size() != 2) return name;
    const int width = size[0].toInt();
    const int height = size[1].toInt();
    if (width < height) return name;
    return QString("%1x%2P%3").arg(padded.value(height, height)).arg(width).arg(sizeAndRate[1].toInt());
}

bool showsBoardOrDesk(const CameraKorva& camera) {
    return camera.deskViewMode() || camera.whiteBoardMode() || camera.smartWhiteMode();
}

bool allowsBackground(const CameraKorva& camera) {
    return !showsBoardOrDesk(camera) && !camera.privacyModeChecked();
}

}  // namespace

VirtualCameraZeruzezera::VirtualCameraZeruzezera(const SetupProgram& setup)
    : installation_(setup),
      blurSupport_(setup),
      computerSupportChromeKey_(Util::SystemContex::IsSupportChromaKey()),
      computerSupport4KChromaKey_(Util::SystemContex::IsSupport4KChromaKey()) {
    // QML would take over what an invokable returns.
    QQmlEngine::setObjectOwnership(&library_, QQmlEngine::CppOwnership);
    QQmlEngine::setObjectOwnership(&sortedLibrary_, QQmlEngine::CppOwnership);
    pauseRenewal_.setInterval(korva::vcam::kLongestEffectPause / 3);
    connect(&pauseRenewal_, &QTimer::timeout, this, &Self::PauseApplyEffect);
    forwardBackgroundSignals();
    forwardChromaKeySignals();
    followInstallation();
    contributeToEvents();
}

void VirtualCameraZeruzezera::contributeToEvents() {
    EventTracker& events = *EventTracker::instance();
    events.contribute(EventBlock::Background, *this, [this](const EventCamera& camera) {
        return background_.usageProperties(*store_.GetParam(camera.devicePath, camera.serial));
    });
    events.contribute(EventBlock::GreenScreen, *this, [this](const EventCamera& camera) {
        return ChromaKey::usageProperties(*store_.GetParam(camera.devicePath, camera.serial));
    });
    events.contribute(EventBlock::GreenScreenSource, *this, [this](const EventCamera&) {
        return EventProperties{{"source", backgroundImage().section('/', -1)}};
    });
    events.contribute(EventBlock::Connection, *this,
                      [this](const EventCamera&) { return templates_.usageProperties(); });
}

void VirtualCameraZeruzezera::forwardBackgroundSignals() {
    connect(&background_, &BackgroundEffect::isBlurredChanged, this, &Self::isBlurredChanged);
    connect(&background_, &BackgroundEffect::blurredModeChanged, this, &Self::blurredModeChanged);
    connect(&background_, &BackgroundEffect::spotTypeChanged, this, &Self::spotTypeChanged);
    connect(&background_, &BackgroundEffect::useVirtualParamChanged, this, &Self::useVirtualParamChanged);
    connect(&background_, &BackgroundEffect::backgroundTemplateChanged, this,
            &Self::backgroundTemplateChanged);
    connect(&background_, &BackgroundEffect::blurRadiusChanged, this, [this](BlurMode mode) {
        constexpr std::array kSignals{&Self::blurRadiusChanged, &Self::blurRadiusGPUChanged,
                                      &Self::blurRadiusProChanged};
        emit(this->*kSignals.at(mode))();
    });
    connect(&background_, &BackgroundEffect::isBackReplaceChanged, this, [this] {
        if (!isBackReplace()) endColorPicking();
        emit isBackReplaceChanged();
    });
    connect(&pause_, &EffectPause::pausedChanged, this, [this] {
        if (pause_.paused()) endColorPicking();
        for (const auto changed : {&Self::isBlurredChanged, &Self::isBackReplaceChanged,
                                   &Self::pauseBlurredChanged, &Self::pauseBackRedChanged})
            emit(this->*changed)();
    });
    connect(&pause_, &EffectPause::blurPaused, this, &Self::noticeBlurredTimeLine);
    connect(&pause_, &EffectPause::replacementPaused, this, &Self::noticeBackgroudTimeLine);
    connect(&library_, &QAbstractItemModel::rowsInserted, this, &Self::imageBackgroundCountChanged);
    connect(&library_, &QAbstractItemModel::rowsRemoved, this, &Self::imageBackgroundCountChanged);
}

void VirtualCameraZeruzezera::forwardChromaKeySignals() {
    connect(&chromaKey_, &ChromaKey::backgroundImageChanged, this, &Self::backgroundImageChanged);
    connect(&chromaKey_, &ChromaKey::keyColorChanged, this, &Self::keyColorChanged);
    connect(&chromaKey_, &ChromaKey::parameterChanged, this, [this](ChromaKey::Parameter parameter) {
        constexpr std::array kSignals{&Self::similarityChanged, &Self::smoothnessChanged, &Self::spillChanged,
                                      &Self::edgeEnhancementChanged};
        emit(this->*kSignals.at(static_cast<std::size_t>(parameter)))();
    });
    connect(&chromaKey_, &ChromaKey::enabledChanged, this, [this] {
        if (!chromaKeyEnabled()) endColorPicking();
        emit chromaKeyEnabledChanged();
    });
}

void VirtualCameraZeruzezera::followInstallation() {
    using Installation = VirtualCamInstallZeruzezera;
    connect(&installation_, &Installation::supportVirtualCameraChanged, this, &Self::supportBeautyChanged);
    connect(&installation_, &Installation::supportVirtualCameraChanged, this, &Self::supportChromaKeyChanged);
    connect(&installation_, &Installation::requestExitManualColorPicking, this, &Self::endColorPicking);
    connect(&installation_, &Installation::virtualCameraInstallStatus, this, [this] {
        library_.UpdateImageSource();
        // The preview opened the camera itself while the installation ran.
        if (camera_.record() && useVirtual()) emit virtualPreviewNeeded();
    });
}

// The camera and its preview

void VirtualCameraZeruzezera::setCamera(const std::shared_ptr<CameraKorva>& camera, bool inCall) {
    if (const auto before = camera_.camera())
        disconnect(before.get(), &CameraKorva::resumeApplyEffect, this, nullptr);
    presets_.cancel();
    pause_.end();
    endColorPicking();
    camera_.bind(camera, inCall);
    notifyAll();
    if (!camera) return;
    installation_.prepareFor(camera->can(Capability::VirtualCamera));
    connect(camera.get(), &CameraKorva::resumeApplyEffect, this, &Self::onResumeApplyEffect);
    restoreEffects();
    if (showsBoardOrDesk(*camera)) pause_.pause();
}

void VirtualCameraZeruzezera::restoreEffects() {
    templates_.followCamera();
    filters_.followCamera();
    background_.restore({.report = true});
    // This flag isn't saved with every change, so the stored one may be behind the others.
    if (useVirtual()) background_.setNoEffectChosen(!isBlurred() && !isBackReplace());
}

void VirtualCameraZeruzezera::notifyAll() {
    for (const auto changed :
         {&Self::similarityChanged, &Self::smoothnessChanged, &Self::spillChanged,
          &Self::edgeEnhancementChanged, &Self::keyColorChanged, &Self::backgroundImageChanged,
          &Self::chromaKeyEnabledChanged, &Self::backgroundTemplateChanged, &Self::isBlurredChanged,
          &Self::blurredModeChanged, &Self::isBackReplaceChanged, &Self::useVirtualParamChanged,
          &Self::blurRadiusChanged, &Self::blurRadiusProChanged, &Self::blurRadiusGPUChanged,
          &Self::spotTypeChanged})
        emit(this->*changed)();
}

void VirtualCameraZeruzezera::setPreview(const VirtualPreview& preview) {
    const VirtualPreview before = std::exchange(preview_, preview);
    previewIsVirtual_ = preview.isVirtual;
    if (preview.is4k != before.is4k) emit supportChromaKeyChanged();
    blurSupport_.setPreviewIs4k(preview.is4k);
    if (preview.vertical != before.vertical) background_.setVertical(preview.vertical);
    updateBeautyAvailability();
    dropChromaKeyAt4k();
}

void VirtualCameraZeruzezera::updateBeautyAvailability() {
    for (BeautyModel* const model : std::initializer_list<BeautyModel*>{&filters_, &templates_}) {
        model->setEnable(!preview_.is4k);
        model->enable() && preview_.isVirtual ? model->restore() : model->suspend();
    }
}

void VirtualCameraZeruzezera::dropChromaKeyAt4k() {
    if (!preview_.isVirtual || !preview_.is4k || supportChromaKey() || !chromaKeyEnabled()) return;
    LOG_I() << "4K resolution detected, auto disabling chromakey but keeping background replace mode";
    chromaKey_.setChromaKeyEnabledImp(false, kByUser);
    background_.restore(kByPreset);
    if (!chromaKeyEnabled()) emit showToast("chromakey_disabled_tip");
}

void VirtualCameraZeruzezera::setUseVirtual(bool use) {
    if (camera_.store(&VirtualCamParam::use_virtual, use) && !use) endColorPicking();
}

bool VirtualCameraZeruzezera::checkVirtualCameraInstalled() {
    return AppSettings::instance()->userUnInstallVcam() || installation_.lookForDevice();
}

void VirtualCameraZeruzezera::saveCurrentFormatWithVertical() {
    setCurrentFormatName(uprightFormatName(currentFormatName()));
    LOG_I() << "new format type: " << currentFormatName();
}

// Presets and resets

VirtualCameraInfo VirtualCameraZeruzezera::GetCurrentVirtualCameraInfo(const QString& devicePath,
                                                                       const QString& serial) const {
    return Webcam::GetCurrentVirtualCameraInfo(store_.savedParam(devicePath, serial), previewIsVirtual_);
}

VirtualCameraInfo VirtualCameraZeruzezera::GetCurrentVirtualCameraInfo() const {
    return Webcam::GetCurrentVirtualCameraInfo(values(), preview_.isVirtual);
}

void VirtualCameraZeruzezera::UseVirtualCameraInfo(const VirtualCameraInfo& info, bool delayed) {
    if (!hasVirtualCamera()) {
        LOG_W() << "virtual camera is not installed";
        return;
    }
    logBeauty(info);
    // Else the end of the camera's mode would put the paused effect over the preset's.
    const bool hidesRoom = info.virtual_camera_opened && (info.enable_blur || info.enable_background_replace);
    hidesRoom ? pause_.end() : pause_.dropEffect();
    if (!presets_.hasEffects(info)) return presets_.switchOff(delayed);
    if (!preview_.isVirtual) emit virtualPreviewNeeded();
    presets_.apply(info);
}

void VirtualCameraZeruzezera::resetVirtualCameraParams() {
    VirtualCamParam* const record = camera_.record();
    if (!record) return;
    const VirtualCamParam fresh;
    presets_.cancel();
    pause_.dropEffect();
    filters_.resetAllFilters();
    templates_.resetAllTemplates();
    record->beaty_name = record->beaty_template = {};  // The models store nothing for a direct preview.
    setUseVirtual(false);
    background_.setNoEffectChosen(false);
    // Each of these commands switches the service to its effect, so they come before those that switch it
    // off.
    setBlurRadius(fresh.blur_radius);
    setBlurRadiusPro(fresh.blur_radius_pro);
    setBlurRadiusGPU(fresh.blur_radius_gpu);
    chromaKey_.resetAllChromaKeyParamsToDefault();
    background_.switchOff({.byUser = true});
    chromaKey_.setChromaKeyEnabledImp(false, kByUser);
}

void VirtualCameraZeruzezera::resetRecordOf(const CameraKorva& camera) {
    ResetVirtualCameraParams(*store_.GetParam(camera.devicePath(), camera.serialNum()));
    store_.Save();
    notifyAll();
}

// Blur and replacement

void VirtualCameraZeruzezera::setUseVirtualParam(bool none) {
    if (none) {
        library_.ClearSelection();
        pause_.paused() ? pause_.dropEffect() : background_.switchOff(kByPreset);
    }
    background_.setNoEffectChosen(none);
}

int VirtualCameraZeruzezera::blurredMode() const {
    if (camera_.record()) return values().blur_mode;
    return supportSupperBokeh_ ? kGpuBlur : kStandardBlur;
}

void VirtualCameraZeruzezera::backgroundReplace(bool is_back_rep, int id, const QString& url) {
    if (!is_back_rep) return background_.stopReplacing(kByUser, id);
    // The effect that is on stays, or the click would show the room to a running call.
    if (!url.isEmpty() && !QFileInfo::exists(MapLegacyDefaultVideo(url))) return emit backgroundFileMissing();
    background_.replace({.id = id, .path = url}, kByUser);
}

void VirtualCameraZeruzezera::setNoUseBlurTimeLine(bool refused) {
    noUseBlurTimeLine_ = refused;
    emit noUseBlurTimeLineChanged();
}

void VirtualCameraZeruzezera::setNoUseBackTimeLine(bool refused) {
    noUseBackTimeLine_ = refused;
    emit noUseBackTimeLineChanged();
}

void VirtualCameraZeruzezera::appendFiles(const QList<QUrl>& urls) {
    const auto camera = camera_.camera();
    if (!camera || urls.isEmpty()) return;
    std::optional<Background> newest;
    for (const QUrl& url : urls) {
        const auto added = library_.AddItem(url.toLocalFile());
        if (added.result == 0) {
            newest = {.id = added.id, .path = url.toLocalFile()};
        } else {
            emit addBackGroundTemplateFailedToast(added.result, added.isVideo);
        }
    }
    if (newest && allowsBackground(*camera)) background_.replace(*newest, kByUser);
    background_.reportBackground("add");
}

void VirtualCameraZeruzezera::removeCustomReplace(int id) {
    if (!camera_.record()) return;
    const bool inUse = library_.currentBackgroundId() == id;
    library_.RemoveItem(id);
    if (inUse) pause_.paused() ? pause_.dropEffect() : background_.stopReplacing(kByUser);
    background_.reportBackground("delete");
}

void VirtualCameraZeruzezera::reportAddBackground() {
    camera_.report("add_background", {{"background_number", imageBackgroundCount()}});
}

QUrl VirtualCameraZeruzezera::presentPicture(const QUrl& picture) const {
    return QFileInfo::exists(picture.toLocalFile()) ? picture : QUrl();
}

// Green screen

bool VirtualCameraZeruzezera::supportChromaKey() const {
    return installation_.supportVirtualCamera() &&
           (preview_.is4k ? computerSupport4KChromaKey_ : computerSupportChromeKey_);
}

void VirtualCameraZeruzezera::setChromaKeyEnabled(bool enable) {
    chromaKey_.setChromaKeyEnabledImp(enable, kByUser);
    if (enable && !chromaKeyEnabled() && isBackReplace()) emit backgroundFileMissing();
    AppSettings& settings = *AppSettings::instance();
    if (!enable || !chromaKeyEnabled() || !settings.isFirstTimeChromaKey()) return;
    emit keyColorNeeded();
    settings.setIsFirstTimeChromaKey(false);
}

QVariantMap VirtualCameraZeruzezera::chromaKeyDefaults() const {
    using enum ChromaKey::Parameter;
    return {{"similarity", chromaKey_.factoryValue(Similarity)},
            {"smoothness", chromaKey_.factoryValue(Smoothness)},
            {"spill", chromaKey_.factoryValue(Spill)},
            {"edgeEnhancement", chromaKey_.factoryValue(EdgeEnhancement)}};
}

void VirtualCameraZeruzezera::setEnableManualColorPicking(bool on) {
    if (on && colorPickPurpose_ == KeyColor) PauseApplyEffect();
    if (!on && picking_) endEffectPause();
    if (std::exchange(picking_, on) != on) {
        emit enableManualColorPickingChanged();
        LOG_I() << "set manual color picking: " << on;
    }
    if (!on && std::exchange(colorPickPurpose_, KeyColor) != KeyColor) emit colorPickPurposeChanged();
}

void VirtualCameraZeruzezera::endColorPicking() {
    if (picking_) setEnableManualColorPicking(false);
}

void VirtualCameraZeruzezera::PauseApplyEffect() {
    pauseRenewal_.start();
    camera_.send(PAUSE_APPLY_EFFECT);
}

void VirtualCameraZeruzezera::endEffectPause() {
    if (!pauseRenewal_.isActive()) return;
    pauseRenewal_.stop();
    background_.sendType();
}

// Beauty

void VirtualCameraZeruzezera::setBeautyFilterParams(int id, int strength) {
    filters_.setSelectId(id);
    filters_.setSelectIdStrength(strength);
}

void VirtualCameraZeruzezera::setBeautyTemplateParams(int id, int whitening, int smooth, int clear) {
    templates_.setSelectId(id);
    templates_.setSelectIdWhitening(whitening);
    templates_.setSelectIdSmooth(smooth);
    templates_.setSelectIdClear(clear);
}

}  // namespace Webcam

#include "moc_virtual_camera_zeruzezera.cpp"
