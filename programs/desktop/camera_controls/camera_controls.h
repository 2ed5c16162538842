/*
 * Owns the controllers that act on the active camera and gives access to them. They are built on
 * one another by reference, from the curve through the picture to the presets, and setCamera moves
 * them to another camera together.
 */
#pragma once

#include "desktop/camera_controls/curve/spline_manager.h"
#include "desktop/camera_controls/picture/image_param_zeruzezera.h"
#include "desktop/camera_controls/presets/preset_contents.h"
#include "desktop/camera_controls/presets/preset_reactions.h"
#include "desktop/camera_controls/presets/preset_scene_manager.h"
#include "desktop/camera_controls/presets/preset_scene_proxy_model.h"
#include "desktop/camera_controls/ptz_zeruzezera.h"

namespace Webcam {

class CameraZeruzezera;

/// Gimbal, zoom, picture, filters and tone curve of the active camera, and the presets that remember them.
class CameraControls : public QObject {
public:
    CameraControls(CameraZeruzezera& cameras, CameraPreviewer& previewer,
                   VirtualCameraZeruzezera& virtualCamera);

    void setCamera(const std::shared_ptr<CameraKorva>& camera);

    // The references handed out here and below are to members, so they last only as long as this
    // object.
    [[nodiscard]] PtzZeruzezera& ptz() { return ptz_; }
    [[nodiscard]] SplineManager& curve() { return curve_; }
    [[nodiscard]] ImageParamZeruzezera& picture() { return picture_; }
    [[nodiscard]] PresetSceneManager& presets() { return presets_; }
    [[nodiscard]] PresetSceneProxyModel& presetsByAge() { return presetsByAge_; }

private:
    void contributeToEvents();
    void prepare(CameraKorva& camera);

    // Kept by reference, so the list of cameras has to outlive this object.
    CameraZeruzezera& cameras_;
    PtzZeruzezera ptz_;
    // The order from here on matters, as members are built from top to bottom and destroyed in
    // reverse: picture_ takes curve_, contents_ takes picture_, presets_ takes contents_, and the
    // last two take presets_.
    SplineManager curve_;
    ImageParamZeruzezera picture_{curve_};
    PresetContents contents_;
    PresetSceneManager presets_{contents_};
    PresetReactions reactions_{presets_};
    PresetSceneProxyModel presetsByAge_{presets_};
};

}  // namespace Webcam
