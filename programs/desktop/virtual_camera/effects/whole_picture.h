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
    /// At some sizes of the picture there is no beauty, in the call neither. The choice stays.
    void setBeautyRests(bool rests);

private:
    void tellService();

    BoundCamera& camera_;
    const std::function<void()> changed_;
    bool beautyRests_ = false;
    PictureEffects told_;  ///< What the service has of the camera's effects.
};

}  // namespace Webcam
