#include "desktop/camera/presets/camera_presets.h"

#include <QDateTime>
#include <QDir>
#include <QFile>
#include <algorithm>

#include "desktop/camera/camera_korva.h"
#include "desktop/camera/presets/project_file.h"
#include "desktop/common/log.h"
#include "desktop/common/path_helper.h"
#include "foundation/files.h"
#include "foundation/text.h"

// The list of presets. Where they lead the camera is in preset_position.cpp.

namespace Webcam {

namespace {

const QString kNoThumbnail = QStringLiteral("qrc:/image/images/default_thumbnail.png");

std::optional<QByteArray> readAll(const QString& path) {
    QFile file(path);
    if (file.open(QIODevice::ReadOnly)) return file.readAll();
    LOG_E() << "open ptz file  failed! " << path;
    return std::nullopt;
}

/// The next save would put an end to it.
void keepDamaged(const QString& path) {
    const QString kept = path + ".damaged";
    QFile::remove(kept);
    LOG_W() << "project file is damaged, kept as " << kept << ": " << QFile::rename(path, kept);
}

/// A camera's fraction as files have it: the lower 16 bits of the position, with a sign.
double hostUnits(float fraction) {
    const float inside = fraction > 0 ? std::min(fraction, 1.0F) : 0;
    return static_cast<std::int16_t>(static_cast<int>(inside * 65535));
}

PresetSceneInfo presetOf(const uvc::UVCPresetInfo& info) {
    PresetSceneInfo scene;
    scene.id = info.index;
    scene.name = QString::fromStdString(info.name);
    scene.visible = scene.valid = true;
    scene.ptz_info = {.video_mode = info.mode,
                      .yaw = info.yaw,
                      .pitch = info.pitch,
                      .roll = info.roll,
                      .host_pitch = static_cast<double>(info.hostpitch),
                      .host_ptzx = hostUnits(info.host_x),
                      .host_ptzy = hostUnits(info.host_y),
                      .zoom = info.zoom,
                      .firmware_preset_id = info.index};
    if (info.mode == static_cast<int>(VideoMode::WhiteBoard)) {
        scene.ptz_info.whiteboard_extend = info.whiteboard_data;
    }
    return scene;
}

}  // namespace

CameraPresets::CameraPresets(CameraKorva& camera) : camera_(camera), after_overhead_shot_(&camera) {
    after_overhead_shot_.setSingleShot(true);
    after_overhead_shot_.setInterval(500);
    after_overhead_shot_.callOnTimeout(&camera, [this] { moveStepByStep(next_position_); });
}

std::vector<PresetSceneInfo> CameraPresets::presetInfos() const {
    const std::scoped_lock guard(lock_);
    return scenes_;
}

void CameraPresets::SetPresetInfos(std::vector<PresetSceneInfo> scenes) {
    const QString& serial = camera_.link().serial;
    if (serial.isEmpty()) {
        LOG_W() << "skip preset scene serialize because serial number is empty";
    } else {
        const QString file = PathHelper::GetPresetScenseConfigFile(serial);
        files::replace(text::pathFromUtf8(file.toStdString()),
                       project_file::write(serial, scenes).toStdString());
    }
    const std::scoped_lock guard(lock_);
    scenes_ = std::move(scenes);
}

void CameraPresets::clear() {
    SetPresetInfos({});
    emit camera_.presetSceneInfosChanged();
}

void CameraPresets::ReloadProjectFile(bool keep_thumbnails) {
    bool old_version = false;
    std::vector<PresetSceneInfo> scenes = readFile(old_version);
    std::int32_t slot_count = 0;
    if (camera_.supportFirmwarePreset() && camera_.link().vendor->GetPresetSlotCount(slot_count) &&
        slot_count > 0) {
        Stored stored = readCamera(slot_count);
        LOG_I() << "firmware save preset info count: " << stored.presets.size()
                << " local save preset info count: " << scenes.size();
        if (old_version && stored.presets.empty() && !scenes.empty()) {
            sendToCamera(scenes, stored);
        } else {
            scenes = merged(std::move(scenes), std::move(stored), keep_thumbnails);
        }
    }
    SetPresetInfos(std::move(scenes));
    emit camera_.presetSceneInfosChanged();
}

std::vector<PresetSceneInfo> CameraPresets::readFile(bool& old_version) const {
    const QString& serial = camera_.link().serial;
    const QString current = PathHelper::GetPresetScenseConfigFile(serial);
    const QString old = PathHelper::GetPTZConfigFile(serial);
    old_version = !QFile::exists(current);
    if (old_version && !QFile::exists(old)) return {};

    LOG_I() << "use " << (old_version ? "old" : "new") << " version project file";
    const std::optional<QByteArray> content = readAll(old_version ? old : current);
    auto scenes = !content      ? std::nullopt
                  : old_version ? project_file::readOldVersion(*content)
                                : project_file::read(*content);
    if (!scenes && !old_version) keepDamaged(current);
    if (!scenes) return {};
    for (PresetSceneInfo& scene : *scenes) {
        findThumbnail(scene);
        if (old_version) complete(scene);
    }
    return *std::move(scenes);
}

CameraPresets::Stored CameraPresets::readCamera(int slot_count) const {
    uvc::UVCCameraExtendZeruzezera& camera = *camera_.link().vendor;
    std::int32_t current = -1;
    camera.GetCurrentPresetId(current);
    LOG_I() << "get current preset id :" << current;

    Stored stored;
    for (int slot = 0; slot < slot_count; ++slot) {
        uvc::UVCPresetInfo info;
        info.index = static_cast<std::uint8_t>(slot);
        if (!camera.GetPresetInfo(info)) continue;
        const bool has_position = info.yaw != -1 && info.pitch != -1 && info.roll != -1;
        if (info.operation && !has_position) continue;
        stored.known_slots.insert(slot);
        if (!info.operation) continue;
        stored.presets.push_back(presetOf(info));
        stored.presets.back().selected = slot == current;
        findThumbnail(stored.presets.back());
    }
    return stored;
}

/// The first time that the program meets a camera that can keep the presets it had until now in a file.
void CameraPresets::sendToCamera(std::vector<PresetSceneInfo>& scenes, const Stored& stored) {
    LOG_I() << "sync the preset from local to firmware";
    for (int slot = 0; slot < static_cast<int>(scenes.size()); ++slot) {
        PresetSceneInfo& scene = scenes[slot];
        const bool sent =
            stored.known_slots.contains(slot) && storeInCamera(slot, scene.name, scene.ptz_info);
        scene.ptz_info.firmware_preset_id = sent ? slot : -1;
        if (sent) {
            LOG_I() << "Sync local preset to camera success!";
        } else {
            LOG_E() << "Sync local preset to camera failed!";
        }
    }
}

/// Positions and names are those of the camera, everything else is in the file.
std::vector<PresetSceneInfo> CameraPresets::merged(std::vector<PresetSceneInfo> scenes, Stored stored,
                                                   bool keep_thumbnails) const {
    LOG_I() << "sync the preset info between firmware and local";
    std::vector<PresetSceneInfo> merged;
    for (PresetSceneInfo& preset : stored.presets) {
        const auto known = std::ranges::find(scenes, preset.id, &PresetSceneInfo::id);
        if (known == scenes.end()) {
            preset.create_time = QDateTime::currentMSecsSinceEpoch();
            complete(preset);
            merged.push_back(std::move(preset));
            continue;
        }
        PresetSceneInfo& scene = merged.emplace_back(std::move(*known));
        scenes.erase(known);
        scene.name = preset.name;
        scene.selected = preset.selected;
        scene.ptz_info = preset.ptz_info;
        if (!scene.selected || keep_thumbnails) continue;
        const QString path = ThumbnailPath(scene.thumbnail_id);
        scene.thumbnail = surroundings_ ? surroundings_->GenerateThumbnails(path) : QString();
        complete(scene);
    }
    // Somebody deleted the others in the camera, unless they never were in it or it didn't tell.
    std::erase_if(scenes, [&](const PresetSceneInfo& scene) {
        return stored.known_slots.contains(scene.id) && scene.ptz_info.firmware_preset_id >= 0;
    });
    std::ranges::move(scenes, std::back_inserter(merged));
    return merged;
}

/// Gives a preset that is only a position the present state of everything else.
void CameraPresets::complete(PresetSceneInfo& scene) const {
    const ZoomState zoom = GetZoomState();
    scene.enable_ai_zoom = zoom.ai_zoom;
    scene.composition_style = zoom.composition_type;
    scene.image_info.image_template_id = scene.id;
    scene.image_info.enable_auto_focus = camera_.picture().autoFocusChecked();
    scene.image_info.manual_focus_value = static_cast<int>(camera_.picture().manualFocusValue());
    scene.image_filter_mode = camera_.looks().filterTypeInUse();
    if (surroundings_) surroundings_->complete(camera_, scene);
}

void CameraPresets::findThumbnail(PresetSceneInfo& scene) const {
    if (scene.thumbnail_id.isEmpty()) scene.thumbnail_id = QString::number(scene.id);
    if (scene.thumbnail.isEmpty()) scene.thumbnail = ThumbnailPath(scene.thumbnail_id);
    if (!QFile::exists(scene.thumbnail)) scene.thumbnail = kNoThumbnail;
}

QString CameraPresets::ThumbnailPath(const QString& thumbnail_id) const {
    const QString folder = PathHelper::GetUserDataDir("Thumbnail/PTZ/");
    QDir().mkpath(folder);
    return folder + camera_.link().serial + thumbnail_id + ".jpg";
}

}  // namespace Webcam
