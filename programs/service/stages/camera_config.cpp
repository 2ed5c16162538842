#include "service/stages/camera_config.h"

#include "foundation/log.h"

namespace korva::vcam {

std::string VideoResolution::ToString() const {
    return qelog::StringPrintf("%dX%df%f", width, height, static_cast<double>(fps));
}

}  // namespace korva::vcam
