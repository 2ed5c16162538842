/*
 * Turns a resolution into text that includes the frame rate with six decimals, and into its
 * virtual camera mode index.
 */
#include "service/stages/camera_config.h"

#include "foundation/log.h"
#include "vcam/virtual_camera_mode.h"

namespace korva::vcam {

std::string VideoResolution::ToString() const {
    return qelog::StringPrintf("%dX%df%f", width, height, static_cast<double>(fps));
}

int VideoResolution::modeIndex() const {
    return FindVirtualCameraModeIndex(width, height, fps);
}

}  // namespace korva::vcam
