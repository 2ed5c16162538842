#include "desktop/virtual_camera/effects/background_effect.h"

#include <QFileInfo>

#include "desktop/common/files.h"
#include "desktop/common/log.h"
#include "desktop/virtual_camera/backgrounds/background_template_manager.h"
#include "desktop/virtual_camera/backgrounds/builtin_backgrounds.h"
#include "desktop/virtual_camera/effects/chroma_key.h"
#include "vcam/virtual_camera_message.pb.h"

namespace Webcam {
namespace {

/// Where the record keeps the radius of each BlurMode.
constexpr std::array kRadii{&VirtualCamParam::blur_radius, &VirtualCamParam::blur_radius_gpu,
                            &VirtualCamParam::blur_radius_pro};

bool isBlurMode(int mode) {
    return mode >= kStandardBlur && mode <= kProBlur;
}

bool isVideo(const QString& file) {
    quint8 type = Helper::Image;
    return Helper::GetMediaType(file, type) == 0 && type == Helper::Video;
}

QVariantMap blurProperties(const VirtualCamParam& record) {
    constexpr std::array kNames{"blur", "blur_pro", "bokeh"};
    if (!record.enable_bokeh || !isBlurMode(record.blur_mode))
        return {{"background_blur", 0.0}, {"background_type", ""}};
    const int radius = record.blur_mode == kStandardBlur ? record.blur_radius : record.blur_radius_pro;
    return {{"background_blur", radius / 100.0}, {"background_type", kNames.at(record.blur_mode)}};
}

QVariantMap beautyProperties(const VirtualCamParam& record) {
    const bool on = !record.beaty_name.empty();
    return {{"beauty_switch", on ? "enable" : "disable"},
            {"template_name", on ? QString::fromStdString(record.beaty_name) : "None"},
            {"beauty_number", on ? record.beaty_strength : 0}};
}

}  // namespace

// Blur

void BackgroundEffect::setEnableBlurredImp(bool on, Marking marking) {
    if (!camera_.record()) return;
    if (on) {
        setNoEffectChosen(false);
        setIsBackReplace(false);
        setIsBlurred(true);
        library_.ClearSelection();
        LOG_I() << "enter setEnableBlurred Success";
        return;
    }
    setIsBlurred(false);
    camera_.record()->enable_backgroup_replace = false;
    LOG_I() << "exit setEnableBlurred Success";
    camera_.save();
    camera_.send(USE_NORMAL);
    camera_.finishChange(marking);
}

void BackgroundEffect::setBlurredModeImp(int mode, Marking marking) {
    VirtualCamParam* const record = camera_.record();
    if (!record) return;
    record->blur_mode = mode;
    const int radius = isBlurMode(mode) ? record->*kRadii.at(mode) : 1;
    emit blurRadiusChanged(kStandardBlur);
    emit blurredModeChanged();
    camera_.save();
    camera_.send(USE_BACKGROUND_BLUR, CHANGE_BOKEH_MODE, std::to_string(mode), std::to_string(radius));
    reportBackground();
    camera_.finishChange(marking);
}

void BackgroundEffect::setBlurRadiusImp(BlurMode mode, int radius, Marking marking) {
    VirtualCamParam* const record = camera_.record();
    if (!record) return;
    const bool changed = std::exchange(record->*kRadii.at(mode), radius) != radius;
    emit blurRadiusChanged(mode);
    if (!changed) return;
    camera_.saveSoon();
    if (mode == kStandardBlur) LOG_I() << "SetBlurRadius" << radius;
    camera_.send(USE_BACKGROUND_BLUR, ADJUST_BLUR_RADIUS, std::to_string(radius));
    reportBackground();
    camera_.finishChange(marking);
}

void BackgroundEffect::enableSpot(bool on) {
    setUseSpot(on);
    camera_.send(USE_BACKGROUND_BLUR, ENABLE_SPOT, on ? "1" : "0");
}

/// In this order, because only setting the mode saves the record.
void BackgroundEffect::startBlur() {
    setEnableBlurredImp(true, kByPreset);
    setBlurredModeImp(camera_.values().blur_mode, kByPreset);
}

// Replacement

void BackgroundEffect::replace(const Background& background, Marking marking) {
    VirtualCamParam* const record = camera_.record();
    if (!record) return;
    const QString file =
        AdjustBackgroundPathForResolution(MapLegacyDefaultVideo(background.path), background.id, vertical_);
    if (!file.isEmpty() && !QFileInfo::exists(file)) {
        if (!record->enable_bokeh) startBlur();  // It hides the room as the background would have.
        return;
    }

    // The stored id may be another background's by now: the user's get new ones at every start.
    const int id = library_.presentId(background.id, file);
    id < 0 ? library_.ClearSelection() : library_.SelectItem(id);
    record->blackground_replace_id = id < 0 ? background.id : id;
    setNoEffectChosen(false);
    setIsBlurred(false);
    setIsBackReplace(true);
    record->enable_video_replace = isVideo(file);
    record->enable_image_replace = !record->enable_video_replace;
    (record->enable_video_replace ? record->video_replace_path : record->image_replace_path) =
        file.toStdString();
    sendBackground(file);
    emit backgroundTemplateChanged();
    finishReplacement(marking);
}

void BackgroundEffect::sendBackground(const QString& file) {
    if (camera_.values().chromaKeyEnabled) {
        LOG_I() << "USE_CHROMAKEY";
        return chromaKey_.updateBackgroundImage(file);
    }
    const ControlType type = isVideo(file) ? USE_BACKGROUND_REPLACE_VIDEO : USE_BACKGROUND_REPLACE_IMAGE;
    LOG_I() << ControlType_Name(type);
    camera_.send(type, IMAGE_VIDEO_PATH, file.toStdString());
    LOG_I() << "enter black replace success";
}

void BackgroundEffect::stopReplacing(Marking marking, int id) {
    if (!camera_.record()) return;
    setIsBackReplace(false);
    id < 0 ? library_.ClearSelection() : library_.UnselectItem(id);
    LOG_I() << "exit black replace success";
    camera_.send(USE_NORMAL);
    finishReplacement(marking);
}

void BackgroundEffect::finishReplacement(Marking marking) {
    camera_.save();
    if (marking.report) reportBackground();
    camera_.finishChange(marking);
}

Background BackgroundEffect::stored() const {
    const VirtualCamParam& record = camera_.values();
    Background background{.id = record.blackground_replace_id};
    if (record.enable_image_replace) background.path = QString::fromStdString(record.image_replace_path);
    if (record.enable_video_replace) background.path = QString::fromStdString(record.video_replace_path);
    return background;
}

void BackgroundEffect::setVertical(bool vertical) {
    vertical_ = vertical;
    if (!camera_.values().enable_backgroup_replace) return;
    const Background current = stored();
    if (AdjustBackgroundPathForResolution(current.path, current.id, vertical) != current.path)
        replace(current, kByPreset);
}

// Both

void BackgroundEffect::switchOff(Marking marking) {
    setEnableBlurredImp(false, marking);
    stopReplacing(marking);
}

void BackgroundEffect::restore(Marking marking) {
    const VirtualCamParam record = camera_.values();  // A copy: a replacement clears the blur's flag.
    if (record.enable_backgroup_replace) replace(stored(), marking);
    if (record.enable_bokeh) startBlur();
    if (!record.enable_backgroup_replace && !record.enable_bokeh) switchOff(kByPreset);
}

ControlType BackgroundEffect::type() const {
    const VirtualCamParam& record = camera_.values();
    if (record.enable_bokeh) return USE_BACKGROUND_BLUR;
    if (!record.enable_backgroup_replace) return USE_NORMAL;
    if (record.chromaKeyEnabled) return USE_CHROMA_KEY;
    return record.enable_video_replace ? USE_BACKGROUND_REPLACE_VIDEO : USE_BACKGROUND_REPLACE_IMAGE;
}

void BackgroundEffect::sendType() const {
    if (type() != USE_CHROMA_KEY) return camera_.send(type());
    camera_.send(USE_CHROMA_KEY, CHROMA_KEY_COLOR, camera_.values().keyColor);
}

void BackgroundEffect::setIsBlurred(bool on) {
    VirtualCamParam* const record = camera_.record();
    if (record && std::exchange(record->enable_bokeh, on) != on) emit isBlurredChanged();
}

void BackgroundEffect::setIsBackReplace(bool on) {
    VirtualCamParam* const record = camera_.record();
    if (!record) return;
    record->enable_backgroup_replace = on;
    if (!on) record->blackground_replace_id = -1;
    emit isBackReplaceChanged();
}

void BackgroundEffect::setUseSpot(bool on) {
    if (camera_.store(&VirtualCamParam::enable_spot, on)) emit spotTypeChanged();
}

void BackgroundEffect::setNoEffectChosen(bool none) {
    VirtualCamParam* const record = camera_.record();
    if (!record) return;
    record->use_virtual_param = none;
    emit useVirtualParamChanged();
}

QVariantMap BackgroundEffect::usageProperties(const VirtualCamParam& record) const {
    QVariantMap properties{
        {"background_number", library_.imageBackgroundCount()},
        {"background_format", record.enable_backgroup_replace ? library_.currentBackgroundName() : QString()},
        {"virtual_cam_status", record.use_virtual}};
    properties.insert(blurProperties(record));
    properties.insert(beautyProperties(record));
    return properties;
}

void BackgroundEffect::reportBackground(const QString& action) const {
    QVariantMap properties = usageProperties(camera_.values());
    if (!action.isEmpty()) properties["current_type"] = action;
    camera_.report("finish_background", std::move(properties));
}

}  // namespace Webcam

#include "moc_background_effect.cpp"
