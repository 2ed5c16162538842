#include "desktop/camera_controls/presets/preset_loading.h"

#include <QDateTime>
#include <algorithm>

#include "desktop/camera/presets/camera_presets.h"
#include "desktop/common/log.h"

namespace Webcam {
namespace {

using Presets = std::vector<PresetSceneInfo>;

/// A camera keeps only the first bytes of a long name, and may cut a letter in two.
bool isCutFrom(QString kept, const QString& whole) {
    constexpr int kSurelyKept = 60;
    while (kept.endsWith(QChar::ReplacementCharacter))
        kept.chop(1);
    return kept.toUtf8().size() >= kSurelyKept && whole.startsWith(kept);
}

/// The camera knows a preset only by its slot, so the slot must be its id.
void numberBySlots(Presets& presets, const CameraPresets& kept) {
    LOG_I() << "sync the preset from local to firmware";
    for (int slot = 0; slot < static_cast<int>(presets.size()); ++slot) {
        PresetSceneInfo& preset = presets[slot];
        if (preset.id != slot) kept.renumber(preset, slot);
        preset.ptz_info.firmware_preset_id = -1;
    }
}

}  // namespace

std::vector<PresetSceneInfo> joinPresets(std::vector<PresetSceneInfo> presets, const OwnPresets& own,
                                         const CompletePreset& complete) {
    LOG_I() << "sync the preset info between firmware and local, firmware save preset info count: "
            << own.presets.size() << " local save preset info count: " << presets.size();
    const qint64 now = QDateTime::currentMSecsSinceEpoch();
    std::vector<PresetSceneInfo> joined;
    for (const PresetSceneInfo& inCamera : own.presets) {
        const auto known = std::ranges::find(presets, inCamera.id, &PresetSceneInfo::id);
        PresetSceneInfo& preset = joined.emplace_back(known == presets.end() ? inCamera : std::move(*known));
        if (known == presets.end()) {
            preset.create_time = now + preset.id;  // The camera knows no times, and views sort by them.
            complete(preset);
        } else {
            if (!isCutFrom(inCamera.name, preset.name)) preset.name = inCamera.name;
            preset.ptz_info = inCamera.ptz_info;
            presets.erase(known);
        }
    }
    // Somebody deleted the others in the camera, unless they never were in it or it didn't tell.
    std::erase_if(presets, [&](const PresetSceneInfo& preset) {
        return own.knownSlots.contains(preset.id) && preset.ptz_info.firmware_preset_id >= 0;
    });
    std::ranges::move(presets, std::back_inserter(joined));
    for (PresetSceneInfo& preset : joined)
        preset.selected = preset.id == own.current;
    return joined;
}

LoadedPresets loadPresets(CameraPresets& kept, const CompletePreset& complete) {
    const bool ofOldVersion = !kept.hasFile();
    const std::optional<Presets> inFile = kept.readFile();
    LoadedPresets loaded{.presets = inFile.value_or(Presets())};
    if (ofOldVersion) std::ranges::for_each(loaded.presets, complete);
    const std::optional<OwnPresets> own = kept.takeOwn();
    if (own && ofOldVersion && own->presets.empty()) {
        numberBySlots(loaded.presets, kept);
    } else if (own) {
        loaded.presets = joinPresets(std::move(loaded.presets), *own, complete);
    }
    for (const PresetSceneInfo& preset : loaded.presets) {
        if (own && preset.ptz_info.firmware_preset_id < 0 && own->knownSlots.contains(preset.id))
            loaded.toStore.push_back(preset.id);
    }
    if (inFile) kept.save(loaded.presets);
    return loaded;
}

}  // namespace Webcam
