#pragma once

#include <QObject>

namespace Webcam {

class LiveScene;
class OverlaySwitch;
class PresetSceneManager;
struct PresetSceneInfo;

/// A preset remembers the overlays in a snapshot, a scene file of its own. Using it never adds or deletes an
/// overlay: it shows those that the snapshot shows, as they were then, and hides all others.
class OverlayPresets : public QObject {
public:
    OverlayPresets(LiveScene& scene, OverlaySwitch& power, PresetSceneManager& presets);

    /// Deleted overlays leave the snapshots too, since a new one may get their id.
    void onOverlayItemRemoved(int id);

private:
    /// Returns the preset's key: the shape of the scene, or nothing when it has no snapshot.
    [[nodiscard]] QString SaveOverlaySnapshot(int presetId);
    void ApplyOverlaySnapshot(const PresetSceneInfo& preset);
    void loadSceneFromFile(const QString& path);
    /// For a preset without a snapshot: hides every overlay, and saves that.
    void saveCurrentScene();
    void onOverlayMutated();
    [[nodiscard]] QString snapshotFile(int presetId) const;

    LiveScene& scene_;
    OverlaySwitch& power_;
    PresetSceneManager& presets_;
};

}  // namespace Webcam
