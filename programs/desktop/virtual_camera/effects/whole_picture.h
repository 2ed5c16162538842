#pragma once

#include <functional>

#include "desktop/virtual_camera/settings/bound_camera.h"

namespace Webcam {

using korva::vcam::PictureEffects;

/// The effects on the whole picture of the active camera: one value, and one way to change it, which stores
/// it, sends it to the service, leaves the preset and tells the views. Without a camera nothing changes.
class WholePicture {
public:
    /// `changed` is called after each change.
    WholePicture(BoundCamera& camera, std::function<void()> changed)
        : camera_(camera), changed_(std::move(changed)) {}

    [[nodiscard]] const PictureEffects& chosen() const { return camera_.values(); }
    void choose(const PictureEffects& wanted, Marking marking);
    /// The user changes one of them.
    template <class T>
    void set(T PictureEffects::*effect, const std::type_identity_t<T>& value) {
        PictureEffects wanted = chosen();
        wanted.*effect = value;
        choose(wanted, kByUser);
    }

    /// Sends all that the camera has stored.
    void restore();
    /// While nobody sees the virtual camera's picture, a choice is only sent, and the camera keeps its own.
    /// At some sizes there is no beauty, in a call neither; the choice stays.
    void followPreview(bool seen, bool beautyRests);

private:
    void tellService(PictureEffects wanted);

    BoundCamera& camera_;
    const std::function<void()> changed_;
    bool seen_ = false;
    bool beautyRests_ = false;
    PictureEffects told_;  ///< What the service has of the camera's effects.
};

}  // namespace Webcam
