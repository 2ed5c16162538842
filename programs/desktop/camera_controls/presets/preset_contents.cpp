#include "desktop/camera_controls/presets/preset_contents.h"

#include <QFile>

#include "desktop/camera/camera_korva.h"
#include "desktop/camera/list/camera_zeruzezera.h"
#include "desktop/camera_controls/curve/curve_file.h"
#include "desktop/camera_controls/picture/image_param_zeruzezera.h"
#include "desktop/camera_controls/ptz_zeruzezera.h"
#include "desktop/common/path_helper.h"
#include "desktop/preview/camera_previewer.h"
#include "desktop/virtual_camera/virtual_camera_zeruzezera.h"

namespace Webcam {

bool PresetContents::capture(CameraKorva& camera, PresetSceneInfo& preset) {
    const std::optional<PTZInfo> position = sources_.ptz.AddCurrentPTZInfo(preset.id, preset.name);
    if (!position) return false;
    preset.ptz_info = *position;
    preset.thumbnail = GenerateThumbnails(camera.link(), camera.presets().ThumbnailPath(preset.thumbnail_id));
    const auto zoom = camera.positions().GetZoomState();
    preset.enable_ai_zoom = zoom.ai_zoom;
    preset.composition_style = zoom.composition_type;
    preset.virtual_camera_info = sources_.virtualCamera.GetCurrentVirtualCameraInfo();
    preset.image_filter_mode = sources_.picture.filterMode();
    preset.image_info = sources_.picture.addCurrentImageInfo(preset.id, preset.name);
    preset.audio_direction_mode = camera.audioDirectionMode();
    preset.audio_capture_mode = camera.audioCaptureMode();
    return true;
}

void PresetContents::moveTo(const PresetSceneInfo& preset) {
    sources_.ptz.UsePTZInfo(preset.ptz_info);
}

void PresetContents::applySettings(CameraKorva& camera, const PresetSceneInfo& preset) {
    sources_.picture.useImageInfo(preset.image_info);
    camera.positions().ApplyZoomState(
        {.ai_zoom = preset.enable_ai_zoom, .composition_type = preset.composition_style});
    sources_.virtualCamera.UseVirtualCameraInfo(preset.virtual_camera_info,
                                                preset.ptz_info.video_mode == VideoMode::DeskView);
    applySound(camera, preset);
}

void PresetContents::applySound(CameraKorva& camera, const PresetSceneInfo& preset) const {
    constexpr int kNotStored = -1;
    if (sources_.previewer.is4kVertical()) return;
    if (camera.can(Capability::SoundWall)) {
        if (preset.audio_direction_mode != kNotStored)
            camera.sound().setDirectionMode(preset.audio_direction_mode, Asker::Preset);
    } else if (camera.can(Capability::AudioCaptureMode) && preset.audio_capture_mode != kNotStored) {
        camera.sound().setCaptureMode(preset.audio_capture_mode, Asker::Preset);
    }
}

void PresetContents::applyFilter(int filter) {
    sources_.picture.useFilterImp(filter, Asker::Preset);
}

void PresetContents::discard(CameraKorva& camera, const PresetSceneInfo& preset) {
    sources_.ptz.DeletePTZInfo(preset.id);
    sources_.picture.removeImageTemplate(preset.id);
    QFile::remove(PathHelper::GetOverlayFile(camera.serialNum(), preset.id));
    QFile::remove(camera.presets().ThumbnailPath(preset.thumbnail_id));
}

void PresetContents::complete(const CameraLink& camera, PresetSceneInfo& scene) {
    curve_file::takeOver(camera.defaultDisplayName(), camera.serial);
    scene.image_info.exposure_curve = curve_file::read(camera.serial);
    scene.virtual_camera_info = sources_.virtualCamera.GetCurrentVirtualCameraInfo(
        QString::fromStdString(camera.record.display_name), camera.serial);
}

QString PresetContents::GenerateThumbnails(const CameraLink& camera, const QString& path) {
    const CameraKorva* const shown = sources_.cameras.camera();
    if (!shown || &shown->link() != &camera) return {};
    return sources_.previewer.session().GenerateThumbnails(path);
}

}  // namespace Webcam
