#pragma once

#include <memory>
#include <mutex>
#include <optional>
#include <set>
#include <vector>

#include "desktop/camera/camera_part.h"
#include "desktop/camera/device/camera_monitor.h"
#include "desktop/camera/presets/preset_scene.h"

namespace Webcam {

class CameraLooks;
class CameraSettings;
class PresetPositions;

/// What a preset remembers beyond the camera's own state. The features above know it.
class PresetSurroundings {
public:
    virtual ~PresetSurroundings() = default;
    /// Fills in the camera's tone curve and its virtual camera's settings as they are now. The thread that
    /// initialises a camera calls it too.
    virtual void complete(const CameraLink& camera, PresetSceneInfo& scene) = 0;
    /// Stores what the preview shows as a JPEG file. Returns the path, or nothing when it shows no picture of
    /// this camera.
    virtual QString GenerateThumbnails(const CameraLink& camera, const QString& path) = 0;
};

/// The list of the camera's presets: where it looked and how the picture was set up. They live in its project
/// file, and newer cameras keep the positions too.
class CameraPresets : public CameraPart {
    Q_OBJECT

public:
    CameraPresets(const CameraLink& link, CameraMonitor& monitor, const CameraSettings& settings,
                  const CameraLooks& looks, PresetPositions& positions)
        : CameraPart(link), monitor_(monitor), settings_(settings), looks_(looks), positions_(positions) {}

    /// To be told before the camera is initialised. Without it presets lack what it would fill in.
    void setSurroundings(PresetSurroundings* surroundings) { surroundings_ = surroundings; }

    /// Any thread may ask.
    [[nodiscard]] std::vector<PresetSceneInfo> presetInfos() const;
    /// Replaces the list, in the project file too.
    void SetPresetInfos(std::vector<PresetSceneInfo> scenes);
    /// Loads the list from the project file and the camera, and tells that it changed. A file that can't be
    /// read is not overwritten by this. It waits for a dozen answers, as at the start.
    void ReloadProjectFile();
    /// The same behind the window's back, after presets were changed in the camera. The one in use gets a new
    /// picture.
    void follow();
    /// Asks the camera which preset it uses.
    void followCurrent();
    /// Forgets them all, in the project file too.
    void clear();
    /// The file for a preset's picture, in a folder that exists.
    [[nodiscard]] QString ThumbnailPath(const QString& thumbnailId) const;

signals:
    void presetSceneInfosChanged();
    /// The camera has gone to this preset by itself; -1 when it uses none.
    void currentPresetChanged(int id);

private:
    /// What the camera told of its own presets.
    struct Stored {
        std::int32_t current = -1;
        std::vector<PresetSceneInfo> presets;
        std::set<int> knownSlots;  ///< Those that hold one of these presets, or none.
    };

    void keep(std::vector<PresetSceneInfo> scenes);
    void save(const std::vector<PresetSceneInfo>& scenes);
    std::optional<std::vector<PresetSceneInfo>> readFile() const;
    std::optional<std::vector<PresetSceneInfo>> readOldFile() const;
    void askSlotCount();
    [[nodiscard]] std::vector<Series::Step> readCamera(const std::shared_ptr<Stored>& stored) const;
    void load(Stored stored, bool keepThumbnails);
    void sendToCamera(std::vector<PresetSceneInfo>& scenes, const Stored& stored);
    void renumber(PresetSceneInfo& scene, int id) const;
    std::vector<PresetSceneInfo> merged(std::vector<PresetSceneInfo> scenes, Stored stored,
                                        bool keepThumbnails) const;
    void complete(PresetSceneInfo& scene) const;
    void findThumbnail(PresetSceneInfo& scene) const;

    CameraMonitor& monitor_;
    const CameraSettings& settings_;
    const CameraLooks& looks_;
    PresetPositions& positions_;
    PresetSurroundings* surroundings_ = nullptr;
    std::int32_t slotCount_ = 0;  ///< 0 for a camera that keeps no presets, or hasn't told yet.
    bool fileUnread_ = false;     ///< There is a project file whose presets aren't in the list.
    unsigned changes_ = 0;        ///< Of the list, by the program.
    mutable std::mutex lock_;     ///< Guards the list.
    std::vector<PresetSceneInfo> scenes_;
};

}  // namespace Webcam
