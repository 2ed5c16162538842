#pragma once

#include <cstdint>
#include <vector>

#include "desktop/camera_controls/curve/spline.h"

namespace Webcam {

/// The curve that changes nothing.
inline const CurvePoints kNeutralCurve{{0, 1}, {1, 0}};

/// About a thousand points of the spline, for drawing. The line never goes left or down.
[[nodiscard]] CurvePoints displayLine(const Spline& spline);

/// What a camera takes: for each level of input one of output, from 0 to 1023. Rounding may give a few more
/// than 256. `line` is the spline's displayLine().
[[nodiscard]] std::vector<std::uint16_t> cameraTable(const Spline& spline, const CurvePoints& line);

}  // namespace Webcam
