#pragma once

#include <QTimer>
#include <mutex>
#include <optional>
#include <set>
#include <vector>

#include "desktop/camera/motion/video_mode.h"
#include "desktop/camera/presets/preset_scene.h"

namespace Webcam {

class CameraKorva;

/// What a preset remembers beyond the camera's own state. The features above know it.
class PresetSurroundings {
public:
    virtual ~PresetSurroundings() = default;
    /// Fills in the camera's tone curve and its virtual camera's settings as they are now. The thread that
    /// initialises a camera calls it too.
    virtual void complete(const CameraKorva& camera, PresetSceneInfo& scene) = 0;
    /// Stores what the preview shows as a JPEG file. Returns the path, or nothing when there is no picture.
    virtual QString GenerateThumbnails(const QString& path) = 0;
};

/// The camera's presets: where it looked and how the picture was set up. They live in its project file, and
/// newer cameras keep the positions too.
class CameraPresets {
public:
    explicit CameraPresets(CameraKorva& camera);

    /// To be told before the camera is initialised. Without it presets lack what it would fill in.
    void setSurroundings(PresetSurroundings* surroundings) { surroundings_ = surroundings; }

    /// Any thread may ask.
    std::vector<PresetSceneInfo> presetInfos() const;
    /// Replaces the list, in the project file too.
    void SetPresetInfos(std::vector<PresetSceneInfo> scenes);
    /// Loads the list from the project file and the camera, and tells that it changed.
    void ReloadProjectFile(bool keep_thumbnails);
    /// Forgets them all, in the project file too.
    void clear();
    /// The file for a preset's picture, in a folder that exists.
    QString ThumbnailPath(const QString& thumbnail_id) const;

    /// Where the camera looks now; a camera that keeps presets stores it under the id. Nothing when the
    /// position can't be read: a preset that is to be updated must then stay as it is.
    std::optional<PTZInfo> AddCurrentPTZInfo(int id, const QString& name);
    /// Stores a position and its name in the camera.
    bool storeInCamera(int id, const QString& name, const PTZInfo& position);
    bool DeletePTZInfo(int id);
    void UsePTZInfo(const PTZInfo& position);

    struct ZoomState {
        bool ai_zoom = false;
        int composition_type = 0;
    };
    ZoomState GetZoomState() const;
    void ApplyZoomState(const ZoomState& zoom);

private:
    /// What the camera told of its own presets.
    struct Stored {
        std::vector<PresetSceneInfo> presets;
        std::set<int> known_slots;  ///< Those that hold one of these presets, or none.
    };

    std::vector<PresetSceneInfo> readFile(bool& old_version) const;
    Stored readCamera(int slot_count) const;
    void sendToCamera(std::vector<PresetSceneInfo>& scenes, const Stored& stored);
    std::vector<PresetSceneInfo> merged(std::vector<PresetSceneInfo> scenes, Stored stored,
                                        bool keep_thumbnails) const;
    void complete(PresetSceneInfo& scene) const;
    void findThumbnail(PresetSceneInfo& scene) const;

    /// The first model's early firmware can't take a position along with the mode.
    bool movesStepByStep() const;
    std::optional<PTZInfo> readPosition() const;
    std::optional<PTZInfo> readPositionWithMode() const;
    void moveStepByStep(const PTZInfo& position);
    void moveWithMode(const PTZInfo& position);
    void entered(VideoMode mode, const PTZInfo& position);

    CameraKorva& camera_;
    PresetSurroundings* surroundings_ = nullptr;
    mutable std::mutex lock_;  ///< Guards the list.
    std::vector<PresetSceneInfo> scenes_;
    QTimer after_overhead_shot_;
    PTZInfo next_position_;
};

}  // namespace Webcam
