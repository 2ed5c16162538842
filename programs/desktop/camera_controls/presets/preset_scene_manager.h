#pragma once

#include <QSet>
#include <map>

#include "desktop/camera/asker.h"
#include "desktop/camera_controls/active_camera.h"
#include "desktop/camera_controls/presets/preset_list.h"

namespace Webcam {

class PresetContents;

/// The active camera's presets, and what the user does with them. Without a camera nothing happens.
class PresetSceneManager : public PresetList {
    Q_OBJECT

public:
    explicit PresetSceneManager(PresetContents& contents) : contents_(contents) {}

    void setCamera(std::shared_ptr<CameraKorva> camera);

    /// Does nothing for the preset in use. In privacy mode the camera asks the user first.
    Q_INVOKABLE void use(int index, bool update_ptz = true);
    Q_INVOKABLE void del(int index);
    /// Saves how things are now, as a new preset or over an old one.
    Q_INVOKABLE void add(Webcam::Asker asker = Asker::User);
    Q_INVOKABLE void update(int index, Webcam::Asker asker = Asker::User);
    Q_INVOKABLE void rename(int index, const QString& new_name);
    /// kNone: no preset is the default.
    Q_INVOKABLE void setDefault(int index);

    /// For a virtual camera that has just been installed: it gets what the preset in use has for it. The
    /// camera has its part already, and the user may have changed that since.
    void useEffectsAgain();
    /// The shape of the picture for which the preset has overlays; empty when it has none.
    void setOverlayKey(int id, const QString& key);
    /// For a preset that was saved while there was no preview: when it is in use, and the camera has settled.
    void takeMissingPictureSoon();
    /// Hotkeys count from the oldest preset, which is 0.
    void hotkeyUsePTZ(int displayIndex);

    /// The presets of any camera, as they were saved last if it isn't the active one.
    [[nodiscard]] std::vector<PresetSceneInfo> presetsOf(const QString& serial) const;
    [[nodiscard]] const PresetSceneInfo& presetInUse() const { return itemById(getSelectId()); }
    /// The default preset, else the one in use, else kNone.
    [[nodiscard]] int presetToWakeIn() const;
    /// The camera is on its way to a preset: its changes come from that, not from the user.
    [[nodiscard]] bool applying() const { return underWay_ && !underWay_->arrived; }

public slots:
    /// Marks a preset, or kNone, as the one in use, without applying it.
    void setCurItem(int index);
    /// Takes over what was changed in the camera itself. The preset in use becomes as things are now, unless
    /// the camera doesn't have it whole yet.
    void reloadFromCamera();

signals:
    void curItemChanged(int index);
    void presetPosRenamed();
    /// The camera refused these parts of the preset that was used or saved last, given by the keys of their
    /// names.
    void incomplete(const QStringList& parts);
    // For the features above, which keep their part of a preset themselves.
    void presetCaptured(int id);
    void presetApplied(const Webcam::PresetSceneInfo& preset);

private:
    /// A preset that the camera doesn't have whole yet.
    struct UnderWay {
        /// Follows when the camera has arrived and its picture has settled, unless the user chooses another.
        std::optional<int> filter;
        bool arrived = false;  ///< The camera has all the rest, but for what is missing.
        QStringList missing;   ///< What the camera refused.
    };

    [[nodiscard]] QString freeThumbnailId(int id) const;
    void storeInCamera(CameraKorva& camera, const std::vector<int>& ids);
    void save(const PresetSceneInfo& preset, const std::function<void()>& saved);
    void onFilterSettingTimeout(const std::shared_ptr<UnderWay>& used);
    void onThumbnailUpdateTimeout();
    void store(CameraKorva& camera) const;

    PresetContents& contents_;
    ActiveCamera camera_;
    std::shared_ptr<UnderWay> underWay_;  ///< The preset that was used last.
    QSet<QString> unfinished_;            ///< Cameras that went before they had their preset whole.
    std::map<int, QString> renamed_;  ///< Names that the camera has for presets whose new one is on its way.
};

}  // namespace Webcam
