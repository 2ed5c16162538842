#pragma once

#include <QVariantMap>
#include <functional>

#include "desktop/virtual_camera/settings/bound_camera.h"

namespace Webcam {

using korva::vcam::Background;
using korva::vcam::ChromaKeyConfig;

class BackgroundTemplateManager;

/// A background of the library: its id and its file.
struct LibraryBackground {
    int id = -1;
    QString path;
    bool greenScreen = false;  ///< It takes the place of a green screen, and else of all but the person.
};

/// What is behind the person in the active camera's picture: one value, and one way to change it, which
/// stores it, sends it to the service, marks it in the library, leaves the preset and tells the views.
/// Without a camera nothing changes.
///
/// While the camera shows a whiteboard or a desk, where no person is, the value rests: it is chosen and
/// stored, but not seen. That follows from the camera's mode, here as in the service, which asks the camera
/// itself.
class BackgroundEffect {
public:
    /// `changed` is called after each change.
    BackgroundEffect(BoundCamera& camera, BackgroundTemplateManager& library, std::function<void()> changed)
        : camera_(camera), library_(library), changed_(std::move(changed)) {}

    [[nodiscard]] Background chosen() const { return camera_.background(); }
    [[nodiscard]] bool resting() const;

    void bareRoom(Marking marking);
    /// For a preset that has no background. In a call the room stays hidden: nobody was told that others
    /// would see it.
    void bareRoomByPreset();
    void blur(int mode, Marking marking);
    /// Hides the room for want of a background.
    void blurInstead(Marking marking);
    /// Blurs the room if the background's file is gone.
    void replace(LibraryBackground background, Marking marking);
    /// The background that the camera has stored, also while it isn't in use.
    [[nodiscard]] LibraryBackground stored() const;
    /// Needs a background that is in use and whose file is there; without one the switch stays off.
    void setGreenScreen(bool on, Marking marking);
    /// Sends what the camera has stored.
    void restore(Marking marking);
    /// The active camera is another one. The service has read by itself what that has stored.
    void followCamera();

    // Settings, of which the service gets those that are in use and differ. The green screen and its key have
    // usage events of their own.
    [[nodiscard]] int strength(BlurMode mode) const;
    void setStrength(BlurMode mode, int strength, Marking marking);
    void setSpot(bool on);
    void setKey(const ChromaKeyConfig& key, Marking marking);

    /// Most built-in pictures have another file for upright output.
    void setVertical(bool vertical);
    /// Shows there which background is in use, and whether it rests.
    void markInLibrary() const;

    /// What usage events tell of the background of the camera with this record.
    [[nodiscard]] QVariantMap usageProperties(const VirtualCamParam& record) const;
    /// The usage event that tells all about the background; `action` is what the user did to the library.
    void report(const QString& action = {}) const;

private:
    /// Also while another one hides the room in its place.
    [[nodiscard]] Background own() const { return backgroundOf(camera_.values()); }
    void choose(const Background& wanted, int id, Marking marking);
    [[nodiscard]] QString fileFor(const LibraryBackground& background) const;
    bool followFile(Marking marking);
    void adjust(Marking marking, const std::function<void(VirtualCamParam&)>& edit);
    void finish(Marking marking) const;
    void send(const Background& background) const;
    void sendDifference(const Background& before, const Background& now) const;
    void sendKey(const ChromaKeyConfig& key, const ChromaKeyConfig* before = nullptr) const;

    BoundCamera& camera_;
    BackgroundTemplateManager& library_;
    const std::function<void()> changed_;
    bool vertical_ = false;
};

}  // namespace Webcam
