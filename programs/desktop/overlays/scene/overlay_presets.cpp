#include "desktop/overlays/scene/overlay_presets.h"

#include <QFile>

#include "desktop/camera_controls/presets/preset_scene_manager.h"
#include "desktop/common/log.h"
#include "desktop/common/path_helper.h"
#include "desktop/overlays/content/overlay_helper.h"
#include "desktop/overlays/scene/live_scene.h"
#include "desktop/overlays/scene/overlay_switch.h"

namespace Webcam {
namespace {

using Item = OverlayItemData;

/// An overlay that was dropped because its file was gone stays in the snapshots, and a new one may have got
/// its id since. That one must not turn into the old one.
bool canBecome(const Item& present, const Item& stored) {
    if (present.type != stored.type) return false;
    return !stored.isMedia() || stored.content == present.content ||
           QFile::exists(OverlayHelper::localFilePath(stored.content));
}

/// An item keeps its name, which no preset remembers.
Item asInSnapshot(Item present, const std::vector<Item>& snapshot) {
    const auto stored = std::ranges::find(snapshot, present.id, &Item::id);
    if (stored == snapshot.end()) {
        present.visible = false;
        return present;
    }
    Item item = *stored;
    item.name = present.name;
    return item;
}

}  // namespace

OverlayPresets::OverlayPresets(LiveScene& scene, OverlaySwitch& power, PresetSceneManager& presets)
    : scene_(scene), power_(power), presets_(presets) {
    connect(&presets, &PresetSceneManager::presetCaptured, this,
            [this](int id) { presets_.setOverlayKey(id, SaveOverlaySnapshot(id)); });
    connect(&presets, &PresetSceneManager::presetApplied, this, &OverlayPresets::ApplyOverlaySnapshot);
    connect(&scene, &LiveScene::overlayMutated, this, &OverlayPresets::onOverlayMutated);
}

QString OverlayPresets::snapshotFile(int presetId) const {
    return PathHelper::GetOverlayFile(scene_.model().cameraKey(), presetId);
}

QString OverlayPresets::SaveOverlaySnapshot(int presetId) {
    if (!scene_.view().enabled() || scene_.items().empty()) {
        QFile::remove(snapshotFile(presetId));
        return {};
    }
    if (scene_.saveSceneToFile(snapshotFile(presetId))) return scene_.model().aspectRatio();
    LOG_E() << "[Preset] save overlay snapshot failed, preset_id: " << presetId;
    return {};
}

void OverlayPresets::ApplyOverlaySnapshot(const PresetSceneInfo& preset) {
    const auto quiet = scene_.quietly();
    const QString& key = preset.overlay_aspect_key;
    if (key.isEmpty()) return saveCurrentScene();
    if (!QFile::exists(snapshotFile(preset.id))) {
        LOG_I() << "[Preset] overlay snapshot missing, clear key. preset_id: " << preset.id;
        presets_.setOverlayKey(preset.id, {});
        return saveCurrentScene();
    }
    if (key == scene_.model().aspectRatio()) return loadSceneFromFile(snapshotFile(preset.id));
    LOG_I() << "[Preset] overlay aspect mismatch, skip. preset_id: " << preset.id << ", saved: " << key;
}

void OverlayPresets::loadSceneFromFile(const QString& path) {
    std::optional<OverlaySceneData> snapshot = OverlayItemModel::deserializeFromFile(path);
    if (!snapshot) return;
    const auto isGone = [this](const Item& stored) {
        const std::optional<Item> present = scene_.view().itemById(stored.id);
        return !present || !canBecome(*present, stored);
    };
    if (std::erase_if(snapshot->items, isGone) > 0) OverlayItemModel::serializeToFile(path, *snapshot);
    for (const Item& present : std::vector(scene_.items()))
        scene_.model().upsertItem(asInSnapshot(present, snapshot->items));
    scene_.pushAllToService();
    // Only now, or the service would show the overlays from before for a moment.
    if (std::ranges::any_of(snapshot->items, &Item::visible)) power_.setEnabled(true);
    scene_.markMutated();
}

void OverlayPresets::saveCurrentScene() {
    if (std::ranges::none_of(scene_.items(), &Item::visible)) return;
    for (Item item : std::vector(scene_.items())) {
        if (!std::exchange(item.visible, false)) continue;
        scene_.model().upsertItem(item);
        scene_.pushToService(item);
    }
    scene_.markMutated();
}

void OverlayPresets::onOverlayMutated() {
    if (!presets_.applying()) presets_.setCurItem(PresetList::kNone);
}

void OverlayPresets::onOverlayItemRemoved(int id) {
    for (const PresetSceneInfo& preset : std::vector(presets_.presets())) {
        if (preset.overlay_aspect_key != scene_.model().aspectRatio()) continue;
        const QString path = snapshotFile(preset.id);
        std::optional<OverlaySceneData> snapshot = OverlayItemModel::deserializeFromFile(path);
        if (!snapshot ||
            std::erase_if(snapshot->items, [id](const Item& item) { return item.id == id; }) == 0)
            continue;
        if (snapshot->items.empty()) {
            QFile::remove(path);
            presets_.setOverlayKey(preset.id, {});
        } else {
            OverlayItemModel::serializeToFile(path, *snapshot);
        }
    }
}

}  // namespace Webcam
