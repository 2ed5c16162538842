/*
 * Moves a preset's contents between its record and the features that own them. What can be read at
 * once is copied directly, while work for the camera is expressed as steps, which capture() and
 * applyFilter() return to the caller and apply() and discard() hand to the camera's monitor. Steps
 * hold references to parts of the camera, so the camera must outlive them. Capabilities decide
 * which template, sound and filter work is done.
 */
#include "desktop/camera_controls/presets/preset_contents.h"

#include "desktop/camera/camera_korva.h"
#include "desktop/camera/device/camera_link.h"
#include "desktop/camera/device/camera_monitor.h"
#include "desktop/camera/picture/camera_looks.h"
#include "desktop/camera/presets/camera_presets.h"
#include "desktop/camera/presets/preset_positions.h"
#include "desktop/camera/settings/camera_settings.h"
#include "desktop/camera_controls/curve/spline_manager.h"
#include "desktop/camera_controls/picture/image_param_zeruzezera.h"
#include "desktop/preview/camera_previewer.h"
#include "desktop/virtual_camera/virtual_camera_zeruzezera.h"
#include "uvc/uvc_camera_extend.h"

namespace Webcam {

PresetContents::Steps PresetContents::capture(CameraKorva& camera,
                                              const std::shared_ptr<PresetSceneInfo>& preset) {
    // This sets the template id to the preset's own, so it must come before the line that resets
    // it to -1.
    complete(camera, *preset);
    preset->image_info.image_template_id = -1;  // The camera has yet to store it.
    preset->audio_direction_mode = camera.audioDirectionMode();
    preset->audio_capture_mode = camera.audioCaptureMode();

    Steps steps = camera.positions().AddCurrentPTZInfo(preset);
    if (!camera.can(Capability::ImageTemplate)) return steps;
    // The step shares ownership of the preset, because it writes to it after capture() has
    // returned.
    const auto storeTemplate = [preset, &looks = camera.looks()] {
        // Without a valid position there is nothing worth a template, so the step does nothing and
        // still returns true.
        if (!preset->valid) return true;
        const bool stored = looks.storeTemplate(preset->id, preset->name);
        if (stored) preset->image_info.image_template_id = preset->id;
        return stored;
    };
    // Goes behind the position's steps, so that `valid` is settled by the time the template step
    // looks at it.
    steps.push_back({"right_img_color", storeTemplate});
    return steps;
}

void PresetContents::apply(CameraKorva& camera, const PresetSceneInfo& preset, bool moves,
                           const Refused& refused) {
    // Position refusals and picture refusals both reach the caller through the same `refused`.
    if (moves)
        camera.monitor().perform({.steps = camera.positions().UsePTZInfo(preset.ptz_info), .ended = refused});
    sources_.picture.useImageInfo(preset.image_info, refused);
    camera.positions().ApplyZoomState(
        {.ai_zoom = preset.enable_ai_zoom, .composition_type = preset.composition_style});
    applyEffects(preset);
    applySound(camera, preset);
}

void PresetContents::applyEffects(const PresetSceneInfo& preset) const {
    sources_.virtualCamera.UseVirtualCameraInfo(preset.virtual_camera_info,
                                                preset.ptz_info.video_mode == VideoMode::DeskView);
}

void PresetContents::applySound(CameraKorva& camera, const PresetSceneInfo& preset) const {
    constexpr int kNotStored = -1;
    // While the preview is 4K vertical, the sound settings stay as they are.
    if (sources_.previewer.is4kVertical()) return;
    // The sound wall takes precedence: a camera with both capabilities gets only the direction. If
    // that is -1, nothing is set, even when the preset has a capture mode.
    if (camera.can(Capability::SoundWall)) {
        if (preset.audio_direction_mode != kNotStored)
            camera.setAudioDirectionMode(preset.audio_direction_mode, Asker::Preset);
    } else if (camera.can(Capability::AudioCaptureMode) && preset.audio_capture_mode != kNotStored) {
        camera.setAudioCaptureMode(preset.audio_capture_mode, Asker::Preset);
    }
}

PresetContents::Steps PresetContents::applyFilter(CameraKorva& camera, int filter) const {
    if (!camera.can(Capability::ImageFilters)) return {};
    // Announced at once, before the caller has run the step that sends the filter.
    emit camera.looks().filterAsked(filter);
    return {{"right_image_filter",
             [filter, &vendor = *camera.link().vendor] { return vendor.SetFilterType(filter); }}};
}

void PresetContents::discard(CameraKorva& camera, const PresetSceneInfo& preset) {
    Steps steps = camera.positions().DeletePTZInfo(preset.id);
    // The id is copied because the step may run after `preset` is gone. A failed removal still
    // counts as success if the camera has no such template, so discarding a preset that never got
    // one doesn't fail.
    const auto removeTemplate = [&looks = camera.looks(), id = preset.id] {
        return looks.removeImageTemplate(id) || looks.lacksTemplate(id);
    };
    if (camera.can(Capability::ImageTemplate)) steps.push_back({"right_img_color", removeTemplate});
    camera.monitor().perform({.steps = std::move(steps)});
    // The files are removed without looking at how the steps ended.
    camera.presets().removeFiles(preset);
}

void PresetContents::complete(CameraKorva& camera, PresetSceneInfo& preset) const {
    const auto zoom = camera.positions().GetZoomState();
    preset.enable_ai_zoom = zoom.ai_zoom;
    preset.composition_style = zoom.composition_type;
    preset.virtual_camera_info = sources_.virtualCamera.GetCurrentVirtualCameraInfo(camera);
    preset.image_filter_mode = camera.looks().filterTypeInUse();
    // Right for a preset that the camera already keeps under this id; capture() overrides it for a
    // new one.
    preset.image_info.image_template_id = preset.id;
    preset.image_info.enable_auto_focus = camera.settings().on(CameraSetting::AutoFocus);
    preset.image_info.manual_focus_value = camera.settings().number(CameraSetting::ManualFocus);
    preset.image_info.exposure_curve = SplineManager::LoadExposureCurve(camera);
}

// The picture's path comes from thumbnail_id, which must therefore be set before this call.
void PresetContents::takePicture(const CameraKorva& camera, PresetSceneInfo& preset) const {
    const QString picture =
        sources_.previewer.GenerateThumbnails(camera.presets().ThumbnailPath(preset.thumbnail_id));
    if (!picture.isEmpty()) preset.thumbnail = picture;
}

}  // namespace Webcam
