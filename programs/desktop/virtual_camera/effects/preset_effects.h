#pragma once

#include <QTimer>

#include "desktop/virtual_camera/effects/background_effect.h"
#include "desktop/virtual_camera/effects/whole_picture.h"

namespace Webcam {

class BeautyModel;
struct VirtualCameraInfo;

/// Sets all effects as a preset has them, without unselecting that preset.
class PresetEffects {
public:
    struct Effects {
        BackgroundEffect& background;
        WholePicture& picture;
        const BeautyModel& filters;
        const BeautyModel& templates;
    };
    explicit PresetEffects(const Effects& effects);

    /// Whether the preset has any effect, and so needs the virtual camera.
    [[nodiscard]] bool hasEffects(const VirtualCameraInfo& info) const;
    void apply(const VirtualCameraInfo& info);
    /// Switches every effect off: soon, or if `delayed` when the gimbal has turned down to the desk.
    void switchOff(bool delayed);
    [[nodiscard]] bool switchingOff() const { return switchingOff_.isActive(); }
    /// Drops a switching off that is still to come; it was meant for another camera or preset.
    void cancel() { switchingOff_.stop(); }

private:
    void applyReplacement(const Background& background, int id);
    void applyBlur(const Background& background);
    /// Without the beauty that only another version of the program knows.
    [[nodiscard]] PictureEffects known(PictureEffects effects) const;

    const Effects effects_;
    QTimer switchingOff_;
};

}  // namespace Webcam
