/*
 * Keeps a camera's presets in a project file found by the serial number, and collects the presets
 * that the camera holds in its own slots. Reading the file sets fileUnread_ when its content
 * couldn't be had, and the next write then puts that file aside instead of overwriting it. The
 * camera is read as a series of steps that fill one shared OwnPresets, which ends in own_ until
 * somebody takes it. Both halves meet in saved_: each write raises it, and a reading in the
 * background that finds it changed at its end starts again.
 */
#include "desktop/camera/presets/camera_presets.h"

#include <QDir>
#include <QFile>
#include <algorithm>

#include "desktop/camera/device/camera_monitor.h"
#include "desktop/camera/presets/project_file.h"
#include "desktop/common/log.h"
#include "desktop/common/path_helper.h"
#include "foundation/files.h"
#include "foundation/text.h"
#include "uvc/uvc_camera_extend.h"

namespace Webcam {

namespace {

// Names the step that reads the current preset. follow() looks for this very text among the
// refused steps, so both places must use the constant.
const QString kInUse = QStringLiteral("preset in use");

// An empty file gives an empty array; nothing comes back only when the file can't be opened.
std::optional<QByteArray> readAll(const QString& path) {
    QFile file(path);
    if (file.open(QIODevice::ReadOnly)) return file.readAll();
    LOG_E() << "open ptz file  failed! " << path;
    return std::nullopt;
}

/// -1 when the camera uses none.
bool readCurrent(uvc::UVCCameraExtendZeruzezera& camera, std::int32_t& id) {
    constexpr int kNone = 255;
    if (!camera.GetCurrentPresetId(id)) return false;
    if (id == kNone) id = -1;
    return true;
}

/// A camera's fraction as files have it: the lower 16 bits of the position, with a sign.
double hostUnits(float fraction) {
    // Anything not above 0 counts as 0, and anything above 1 as 1. The cast through int makes the
    // upper half wrap: 0.25 gives 16383, while 0.75 gives 49151, which becomes -16385.
    const float inside = fraction > 0 ? std::min(fraction, 1.0F) : 0;
    return static_cast<std::int16_t>(static_cast<int>(inside * 65535));
}

// The slot number becomes both the preset's id and its firmware_preset_id, so a preset read from
// the camera can be called up there again.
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
    // The whiteboard's data is taken over for that mode alone; for others the field keeps its
    // default.
    if (scene.ptz_info.video_mode == VideoMode::WhiteBoard) {
        scene.ptz_info.whiteboard_extend = info.whiteboard_data;
    }
    return scene;
}

}  // namespace

// The project file

bool CameraPresets::hasFile() const {
    return QFile::exists(PathHelper::GetPresetScenseConfigFile(link_.serial));
}

// The flag is set anew by each reading, also by the one in clear(). Having no file at all isn't a
// failure: the list is then empty and the flag stays down.
std::optional<std::vector<PresetSceneInfo>> CameraPresets::readFile() {
    auto presets = hasFile() ? readNewFile() : readOldFile();
    fileUnread_ = !presets;
    if (presets) std::ranges::for_each(*presets, [this](auto& preset) { findThumbnail(preset); });
    return presets;
}

std::optional<std::vector<PresetSceneInfo>> CameraPresets::readNewFile() const {
    LOG_I() << "use new version project file";
    const QString file = PathHelper::GetPresetScenseConfigFile(link_.serial);
    const std::optional<QByteArray> content = readAll(file);
    if (!content) return std::nullopt;
    auto presets = project_file::read(*content);
    if (presets) return presets;
    // The file could be opened but not understood. It counts as read with no presets, so
    // fileUnread_ stays false and save() will write even an empty list.
    files::putAside(text::pathFromUtf8(file.toStdString()));
    return std::vector<PresetSceneInfo>();
}

/// Nothing when the file is there and can't be read. It is never changed.
std::optional<std::vector<PresetSceneInfo>> CameraPresets::readOldFile() const {
    const QString file = PathHelper::GetPTZConfigFile(link_.serial);
    // A camera without any file simply has no presets yet, which must not look like a file that
    // can't be read.
    if (!QFile::exists(file)) return std::vector<PresetSceneInfo>();
    LOG_I() << "use old version project file";
    const std::optional<QByteArray> content = readAll(file);
    return content ? project_file::readOldVersion(*content) : std::nullopt;
}

// With an unread file, an empty list returns here without raising saved_; a list with presets goes
// on to write(), which puts the unread file aside first.
void CameraPresets::save(const std::vector<PresetSceneInfo>& presets) {
    // An empty list isn't worth the presets in a file that may be readable next time.
    if (!fileUnread_ || !presets.empty()) write(presets);
}

// The presets are read before the file is emptied, since their ids are needed at the end to find
// the pictures and overlays. It calls write() and not save(), which would hold the empty list back
// after a failed reading.
void CameraPresets::clear() {
    const auto presets = readFile().value_or(std::vector<PresetSceneInfo>());
    own_.reset();
    write({});
    emit forgotten();
    emit presetSceneInfosChanged();
    std::ranges::for_each(presets, [this](const auto& preset) { removeFiles(preset); });
}

// Removing a file that doesn't exist does no harm, so nothing is checked. The picture's path is
// built from thumbnail_id and not taken from preset.thumbnail, which may be kNoThumbnail.
void CameraPresets::removeFiles(const PresetSceneInfo& preset) const {
    QFile::remove(PathHelper::GetOverlayFile(link_.serial, preset.id));
    QFile::remove(ThumbnailPath(preset.thumbnail_id));
}

void CameraPresets::write(const std::vector<PresetSceneInfo>& presets) {
    // Counted before anything can return, so that a reading under way notices the change even if
    // no file is written.
    ++saved_;
    if (link_.serial.isEmpty()) {
        LOG_W() << "skip preset scene serialize because serial number is empty";
        return;
    }
    const auto file = text::pathFromUtf8(PathHelper::GetPresetScenseConfigFile(link_.serial).toStdString());
    std::error_code ignored;
    // The flag is cleared whether or not the file exists. When the unread file was that of the old
    // version, there may be nothing here to put aside.
    if (std::exchange(fileUnread_, false) && exists(file, ignored)) files::putAside(file);
    const std::string content = project_file::write(link_.serial, presets).toStdString();
    // A list that gives the same text leaves the file untouched.
    if (files::read(file) != content) files::replace(file, content);
}

// The camera's own

void CameraPresets::Init() {
    // Runs the steps one after another on the spot and ignores their results. A slot that didn't
    // answer is only missing from knownSlots, so own_ is filled even when all of them failed.
    askSlotCount();
    if (slotCount_ <= 0) return;
    const auto own = std::make_shared<OwnPresets>();
    for (const Series::Step& step : readCamera(own))
        step.request();
    own_ = std::move(*own);
}

void CameraPresets::askSlotCount() {
    if (link_.can(Capability::FirmwarePreset)) link_.vendor->GetPresetSlotCount(slotCount_);
}

void CameraPresets::follow() {
    if (slotCount_ <= 0) askSlotCount();  // It may have failed to tell at the start.
    if (slotCount_ <= 0) return;
    // Shared, because the steps and the closing function still use it after this method has
    // returned.
    const auto own = std::make_shared<OwnPresets>();
    monitor_.perform({.subject = "presets of the camera",
                      .steps = readCamera(own),
                      .ended = [this, own, saved = saved_](const QStringList& refused) {
                          // What was deleted here meanwhile would come back.
                          if (saved != saved_) return follow();
                          const int current = own->current;
                          // Stored before the signal, so that a listener can call takeOwn() at
                          // once.
                          own_ = std::move(*own);
                          emit presetSceneInfosChanged();
                          // The number starts at -1. Told after a refused step, it would claim
                          // that no preset is in use.
                          if (!refused.contains(kInUse)) emit currentPresetChanged(current);
                      }});
}

void CameraPresets::followCurrent() {
    const auto current = std::make_shared<std::int32_t>(-1);
    const auto read = [current, &vendor = *link_.vendor] { return readCurrent(vendor, *current); };
    monitor_.perform(
        {.steps = {{kInUse, read}}, .ended = [this, current, saved = saved_](const QStringList& refused) {
             if (saved != saved_) return followCurrent();  // The user may have chosen another.
             if (refused.isEmpty()) emit currentPresetChanged(*current);
         }});
}

/// One step a slot, so that other requests needn't wait for them all.
std::vector<Series::Step> CameraPresets::readCamera(const std::shared_ptr<OwnPresets>& own) const {
    // The preset in use is asked first, then the slots from 0 upwards. Each step holds its own
    // share of the result and adds to it when it runs.
    uvc::UVCCameraExtendZeruzezera& camera = *link_.vendor;
    std::vector<Series::Step> steps{{kInUse, [own, &camera] { return readCurrent(camera, own->current); }}};
    for (int slot = 0; slot < slotCount_; ++slot) {
        const auto read = [this, own, &camera, slot] {
            uvc::UVCPresetInfo info;
            info.index = static_cast<std::uint8_t>(slot);
            if (!camera.GetPresetInfo(info)) return false;
            // One of them alone is a tenth of a degree beside the middle.
            const bool hasPosition = info.yaw != -1 || info.pitch != -1 || info.roll != -1;
            // A slot in use whose three angles are all -1 has no usable position. The step
            // succeeds, but the slot stays out of knownSlots; an unused slot does enter it, as
            // known to be empty.
            if (info.operation && !hasPosition) return true;
            own->knownSlots.insert(slot);
            if (info.operation) findThumbnail(own->presets.emplace_back(presetOf(info)));
            return true;
        };
        steps.push_back({QStringLiteral("preset %1").arg(slot), read});
    }
    return steps;
}

// Pictures

void CameraPresets::renumber(PresetSceneInfo& preset, int id) const {
    preset.id = preset.image_info.image_template_id = id;
    // A preset that gets its picture's name from findThumbnail() has the bare number, such as 7;
    // the prefix keeps _moved7 apart from it.
    preset.thumbnail_id = QStringLiteral("_moved%1").arg(id);
    if (preset.thumbnail == kNoThumbnail) return;
    const QString copy = ThumbnailPath(preset.thumbnail_id);
    // QFile::copy() doesn't overwrite, so a leftover of that name has to go first. If copying
    // fails, the preset goes on showing the picture at its old path.
    QFile::remove(copy);
    if (QFile::copy(preset.thumbnail, copy)) preset.thumbnail = copy;
}

// The order matters: the id gives the name, the name gives the path, and only then is the file
// looked for. A path that was already set but whose file is gone also ends as kNoThumbnail.
void CameraPresets::findThumbnail(PresetSceneInfo& preset) const {
    if (preset.thumbnail_id.isEmpty()) preset.thumbnail_id = QString::number(preset.id);
    if (preset.thumbnail.isEmpty()) preset.thumbnail = ThumbnailPath(preset.thumbnail_id);
    if (!QFile::exists(preset.thumbnail)) preset.thumbnail = kNoThumbnail;
}

QString CameraPresets::ThumbnailPath(const QString& thumbnailId) const {
    const QString folder = PathHelper::GetUserDataDir("Thumbnail/PTZ/");
    QDir().mkpath(folder);
    return folder + PathHelper::SafeFileName(link_.serial) + PathHelper::SafeFileName(thumbnailId) + ".jpg";
}

}  // namespace Webcam

#include "moc_camera_presets.cpp"
