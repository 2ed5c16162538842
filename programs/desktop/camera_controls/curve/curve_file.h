#pragma once

#include <QString>

#include "desktop/camera_controls/curve/spline.h"

/// The file in which the control points of one camera's tone curve are kept. Any thread may call.
namespace Webcam::curve_file {

/// The points if they make a curve: two or more, from left to right, on or near the canvas. Else the neutral
/// curve.
[[nodiscard]] CurvePoints usable(const CurvePoints& points);

/// The neutral curve when the file is missing or damaged; the file stays as it is.
[[nodiscard]] CurvePoints read(const QString& serial);
void write(const QString& serial, const CurvePoints& points);

/// Earlier versions named the file after the camera's display name: gives such a file its present name.
void takeOver(const QString& displayName, const QString& serial);

}  // namespace Webcam::curve_file
