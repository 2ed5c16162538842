#include "desktop/camera/presets/camera_presets.h"

#include <QDateTime>
#include <QDir>
#include <QFile>
#include <algorithm>

#include "desktop/camera/picture/camera_looks.h"
#include "desktop/camera/presets/preset_positions.h"
#include "desktop/camera/presets/project_file.h"
#include "desktop/camera/settings/camera_settings.h"
#include "desktop/common/log.h"
#include "desktop/common/path_helper.h"
#include "foundation/files.h"
#include "foundation/text.h"

namespace Webcam {

namespace {

const QString kInUse = QStringLiteral("preset in use");

std::optional<QByteArray> readAll(const QString& path) {
    QFile file(path);
    if (file.open(QIODevice::ReadOnly)) return file.readAll();
    LOG_E() << "open ptz file  failed! " << path;
    return std::nullopt;
}

/// A camera's fraction as files have it: the lower 16 bits of the position, with a sign.
double hostUnits(float fraction) {
    const float inside = fraction > 0 ? std::min(fraction, 1.0F) : 0;
    return static_cast<std::int16_t>(static_cast<int>(inside * 65535));
}

/// A camera keeps only the first bytes of a long name, and may cut a letter in two.
bool isCutFrom(QString kept, const QString& whole) {
    constexpr int kSurelyKept = 60;
    while (kept.endsWith(QChar::ReplacementCharacter))
        kept.chop(1);
    return kept.toUtf8().size() >= kSurelyKept && whole.startsWith(kept);
}

PresetSceneInfo presetOf(const uvc::UVCPresetInfo& info) {
    PresetSceneInfo scene;
    scene.id = info.index;
    scene.name = QString::fromStdString(info.name);
    scene.visible = scene.valid = true;
    scene.ptz_info = {.video_mode = static_cast<VideoMode>(info.mode),
                      .yaw = info.yaw,
                      .pitch = info.pitch,
                      .roll = info.roll,
                      .host_pitch = static_cast<double>(info.hostpitch),
                      .host_ptzx = hostUnits(info.host_x),
                      .host_ptzy = hostUnits(info.host_y),
                      .zoom = info.zoom,
                      .firmware_preset_id = info.index};
    if (scene.ptz_info.video_mode == VideoMode::WhiteBoard) {
        scene.ptz_info.whiteboard_extend = info.whiteboard_data;
    }
    return scene;
}

}  // namespace

std::vector<PresetSceneInfo> CameraPresets::presetInfos() const {
    const std::scoped_lock guard(lock_);
    return scenes_;
}

void CameraPresets::SetPresetInfos(std::vector<PresetSceneInfo> scenes) {
    ++changes_;
    // An empty list isn't worth the presets in a file that may be readable next time.
    if (!fileUnread_ || !scenes.empty()) save(scenes);
    keep(std::move(scenes));
}

void CameraPresets::keep(std::vector<PresetSceneInfo> scenes) {
    const std::scoped_lock guard(lock_);
    scenes_ = std::move(scenes);
}

void CameraPresets::save(const std::vector<PresetSceneInfo>& scenes) {
    if (link_.serial.isEmpty()) {
        LOG_W() << "skip preset scene serialize because serial number is empty";
        return;
    }
    const auto file = text::pathFromUtf8(PathHelper::GetPresetScenseConfigFile(link_.serial).toStdString());
    std::error_code ignored;
    if (std::exchange(fileUnread_, false) && exists(file, ignored)) files::putAside(file);
    files::replace(file, project_file::write(link_.serial, scenes).toStdString());
}

void CameraPresets::clear() {
    ++changes_;
    save({});
    keep({});
    emit presetSceneInfosChanged();
}

void CameraPresets::ReloadProjectFile() {
    askSlotCount();
    const auto stored = std::make_shared<Stored>();
    for (const Series::Step& step : readCamera(stored))
        step.request();
    load(std::move(*stored), true);
}

void CameraPresets::askSlotCount() {
    if (link_.can(Capability::FirmwarePreset)) link_.vendor->GetPresetSlotCount(slotCount_);
}

void CameraPresets::follow() {
    if (slotCount_ <= 0) askSlotCount();  // It may have failed to tell at the start.
    const auto stored = std::make_shared<Stored>();
    monitor_.perform({.subject = "presets of the camera",
                      .steps = readCamera(stored),
                      .ended = [this, stored, changes = changes_](const QStringList& refused) {
                          // What was deleted here meanwhile would come back.
                          if (changes != changes_) return follow();
                          const int current = stored->current;
                          load(std::move(*stored), false);
                          if (!refused.contains(kInUse)) emit currentPresetChanged(current);
                      }});
}

void CameraPresets::followCurrent() {
    const auto current = std::make_shared<std::int32_t>(-1);
    const auto read = [current, &vendor = *link_.vendor] { return vendor.GetCurrentPresetId(*current); };
    monitor_.perform({.steps = {{kInUse, read}}, .ended = [this, current](const QStringList& refused) {
                          if (refused.isEmpty()) emit currentPresetChanged(*current);
                      }});
}

void CameraPresets::load(Stored stored, bool keepThumbnails) {
    const bool oldVersion = !QFile::exists(PathHelper::GetPresetScenseConfigFile(link_.serial));
    std::optional<std::vector<PresetSceneInfo>> read = oldVersion ? readOldFile() : readFile();
    fileUnread_ = !read;
    std::vector<PresetSceneInfo> scenes = std::move(read).value_or(std::vector<PresetSceneInfo>());

    if (slotCount_ > 0) {
        LOG_I() << "firmware save preset info count: " << stored.presets.size()
                << " local save preset info count: " << scenes.size();
        if (oldVersion && stored.presets.empty() && !scenes.empty()) {
            sendToCamera(scenes, stored);
        } else {
            scenes = merged(std::move(scenes), std::move(stored), keepThumbnails);
        }
    }
    if (!fileUnread_) save(scenes);
    keep(std::move(scenes));
    emit presetSceneInfosChanged();
}

/// Nothing when the file can't be opened now. A damaged one is put aside, and has no presets.
std::optional<std::vector<PresetSceneInfo>> CameraPresets::readFile() const {
    LOG_I() << "use new version project file";
    const QString file = PathHelper::GetPresetScenseConfigFile(link_.serial);
    const std::optional<QByteArray> content = readAll(file);
    if (!content) return std::nullopt;
    auto scenes = project_file::read(*content);
    if (!scenes) {
        files::putAside(text::pathFromUtf8(file.toStdString()));
        scenes.emplace();
    }
    for (PresetSceneInfo& scene : *scenes)
        findThumbnail(scene);
    return scenes;
}

/// Nothing when the file is there and can't be read. It is never changed.
std::optional<std::vector<PresetSceneInfo>> CameraPresets::readOldFile() const {
    const QString file = PathHelper::GetPTZConfigFile(link_.serial);
    if (!QFile::exists(file)) return std::vector<PresetSceneInfo>();
    LOG_I() << "use old version project file";
    const std::optional<QByteArray> content = readAll(file);
    auto scenes = content ? project_file::readOldVersion(*content) : std::nullopt;
    if (!scenes) return std::nullopt;
    for (PresetSceneInfo& scene : *scenes) {
        findThumbnail(scene);
        complete(scene);
    }
    return scenes;
}

/// One step a slot, so that other requests needn't wait for them all.
std::vector<Series::Step> CameraPresets::readCamera(const std::shared_ptr<Stored>& stored) const {
    if (slotCount_ <= 0) return {};
    uvc::UVCCameraExtendZeruzezera& camera = *link_.vendor;
    std::vector<Series::Step> steps{
        {kInUse, [stored, &camera] { return camera.GetCurrentPresetId(stored->current); }}};
    for (int slot = 0; slot < slotCount_; ++slot) {
        const auto read = [stored, &camera, slot] {
            uvc::UVCPresetInfo info;
            info.index = static_cast<std::uint8_t>(slot);
            if (!camera.GetPresetInfo(info)) return false;
            // One of them alone is a tenth of a degree beside the middle.
            const bool hasPosition = info.yaw != -1 || info.pitch != -1 || info.roll != -1;
            if (info.operation && !hasPosition) return true;
            stored->knownSlots.insert(slot);
            if (info.operation) stored->presets.push_back(presetOf(info));
            return true;
        };
        steps.push_back({QStringLiteral("preset %1").arg(slot), read});
    }
    return steps;
}

/// The first time that the program meets a camera that can keep the presets it had until now in a file.
void CameraPresets::sendToCamera(std::vector<PresetSceneInfo>& scenes, const Stored& stored) {
    LOG_I() << "sync the preset from local to firmware";
    for (int slot = 0; slot < static_cast<int>(scenes.size()); ++slot) {
        PresetSceneInfo& scene = scenes[slot];
        if (scene.id != slot) renumber(scene, slot);
        const bool sent =
            stored.knownSlots.contains(slot) && positions_.storeInCamera(slot, scene.name, scene.ptz_info);
        scene.ptz_info.firmware_preset_id = sent ? slot : -1;
        if (sent) {
            LOG_I() << "Sync local preset to camera success!";
        } else {
            LOG_E() << "Sync local preset to camera failed!";
        }
    }
}

/// The camera knows a preset only by its slot, so the slot must be its id. The thumbnail is copied to a name
/// that no later preset with the old id will take.
void CameraPresets::renumber(PresetSceneInfo& scene, int id) const {
    scene.id = scene.image_info.image_template_id = id;
    scene.thumbnail_id = QStringLiteral("_moved%1").arg(id);
    if (scene.thumbnail == kNoThumbnail) return;
    const QString copy = ThumbnailPath(scene.thumbnail_id);
    QFile::remove(copy);
    if (QFile::copy(scene.thumbnail, copy)) scene.thumbnail = copy;
}

/// Positions and names are those of the camera, everything else is in the file.
std::vector<PresetSceneInfo> CameraPresets::merged(std::vector<PresetSceneInfo> scenes, Stored stored,
                                                   bool keepThumbnails) const {
    LOG_I() << "sync the preset info between firmware and local";
    const qint64 now = QDateTime::currentMSecsSinceEpoch();
    std::vector<PresetSceneInfo> merged;
    for (PresetSceneInfo& preset : stored.presets) {
        preset.selected = preset.id == stored.current;
        findThumbnail(preset);
        const auto known = std::ranges::find(scenes, preset.id, &PresetSceneInfo::id);
        if (known == scenes.end()) {
            preset.create_time = now + preset.id;  // The camera knows no times, and views sort by them.
            complete(preset);
            merged.push_back(std::move(preset));
            continue;
        }
        PresetSceneInfo& scene = merged.emplace_back(std::move(*known));
        scenes.erase(known);
        if (!isCutFrom(preset.name, scene.name)) scene.name = preset.name;
        scene.selected = preset.selected;
        scene.ptz_info = preset.ptz_info;
        if (!scene.selected || keepThumbnails) continue;
        const QString path = ThumbnailPath(scene.thumbnail_id);
        if (surroundings_ && !surroundings_->GenerateThumbnails(link_, path).isEmpty())
            scene.thumbnail = path;
        complete(scene);
    }
    // Somebody deleted the others in the camera, unless they never were in it or it didn't tell.
    std::erase_if(scenes, [&](const PresetSceneInfo& scene) {
        return stored.knownSlots.contains(scene.id) && scene.ptz_info.firmware_preset_id >= 0;
    });
    std::ranges::move(scenes, std::back_inserter(merged));
    return merged;
}

/// Gives a preset that is only a position the present state of everything else.
void CameraPresets::complete(PresetSceneInfo& scene) const {
    const PresetPositions::ZoomState zoom = positions_.GetZoomState();
    scene.enable_ai_zoom = zoom.ai_zoom;
    scene.composition_style = zoom.composition_type;
    scene.image_info.image_template_id = scene.id;
    scene.image_info.enable_auto_focus = settings_.on(CameraSetting::AutoFocus);
    scene.image_info.manual_focus_value = settings_.number(CameraSetting::ManualFocus);
    scene.image_filter_mode = looks_.filterTypeInUse();
    if (surroundings_) surroundings_->complete(link_, scene);
}

void CameraPresets::findThumbnail(PresetSceneInfo& scene) const {
    if (scene.thumbnail_id.isEmpty()) scene.thumbnail_id = QString::number(scene.id);
    if (scene.thumbnail.isEmpty()) scene.thumbnail = ThumbnailPath(scene.thumbnail_id);
    if (!QFile::exists(scene.thumbnail)) scene.thumbnail = kNoThumbnail;
}

QString CameraPresets::ThumbnailPath(const QString& thumbnailId) const {
    const QString folder = PathHelper::GetUserDataDir("Thumbnail/PTZ/");
    QDir().mkpath(folder);
    return folder + PathHelper::SafeFileName(link_.serial) + PathHelper::SafeFileName(thumbnailId) + ".jpg";
}

}  // namespace Webcam

#include "moc_camera_presets.cpp"
