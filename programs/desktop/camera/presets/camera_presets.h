#pragma once

#include <memory>
#include <optional>
#include <set>
#include <vector>

#include "desktop/camera/camera_part.h"
#include "desktop/camera/device/series.h"
#include "desktop/camera/presets/preset_scene.h"

namespace Webcam {

class CameraMonitor;

/// The presets that a camera keeps itself. Of each, only the name and the position are known.
struct OwnPresets {
    std::int32_t current = -1;
    std::vector<PresetSceneInfo> presets;
    std::set<int> knownSlots;  ///< Those that hold one of these presets, or none.
};

/// Where a camera's presets are kept: in its project file, and newer cameras have the positions too. The list
/// itself belongs to the feature above.
class CameraPresets : public CameraPart {
    Q_OBJECT

public:
    CameraPresets(const CameraLink& link, CameraMonitor& monitor) : CameraPart(link), monitor_(monitor) {}

    /// Asks the camera for its own presets, and waits for a dozen answers.
    void Init();
    /// The same behind the window's back, after presets were changed in the camera.
    void follow();
    /// Asks the camera which preset it uses.
    void followCurrent();
    /// What the camera has told since the last call; nothing of one that keeps no presets.
    [[nodiscard]] std::optional<OwnPresets> takeOwn() { return std::exchange(own_, std::nullopt); }

    /// Until there is one, presets come from the file of an old version, which has only their positions.
    [[nodiscard]] bool hasFile() const;
    /// Nothing when the file can't be opened now. A damaged one is put aside, and has no presets.
    [[nodiscard]] std::optional<std::vector<PresetSceneInfo>> readFile();
    void save(const std::vector<PresetSceneInfo>& presets);
    /// Forgets them all.
    void clear();
    /// The picture and the overlays of a preset that has left the list.
    void removeFiles(const PresetSceneInfo& preset) const;

    /// The file for a preset's picture, in a folder that exists.
    [[nodiscard]] QString ThumbnailPath(const QString& thumbnailId) const;
    /// Gives the preset another id. Its picture is copied to a name that no later preset with the old id will
    /// take.
    void renumber(PresetSceneInfo& preset, int id) const;

signals:
    /// The camera has told of its own presets, or all were forgotten.
    void presetSceneInfosChanged();
    void forgotten();
    /// The camera has gone to this preset by itself; -1 when it uses none.
    void currentPresetChanged(int id);

private:
    void write(const std::vector<PresetSceneInfo>& presets);
    [[nodiscard]] std::optional<std::vector<PresetSceneInfo>> readNewFile() const;
    [[nodiscard]] std::optional<std::vector<PresetSceneInfo>> readOldFile() const;
    void askSlotCount();
    [[nodiscard]] std::vector<Series::Step> readCamera(const std::shared_ptr<OwnPresets>& own) const;
    void findThumbnail(PresetSceneInfo& preset) const;

    CameraMonitor& monitor_;
    std::int32_t slotCount_ = 0;     ///< 0 for a camera that keeps no presets, or hasn't told yet.
    std::optional<OwnPresets> own_;  ///< Until somebody takes them.
    bool fileUnread_ = false;        ///< There is a file whose presets aren't in the list.
    unsigned saved_ = 0;             ///< How often.
};

}  // namespace Webcam
