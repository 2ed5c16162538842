#pragma once

#include <QPointF>
#include <QRect>

#include "desktop/areas/forbidden/forbidden_area.h"

/// Where the editor shows an area: in the live picture, and on the strip with the panorama.
namespace Webcam {

class PanoramaMap;

/// The pixels in which the editor shows the live picture.
[[nodiscard]] QSize previewSizeFor(const PictureForm& form);

/// How far the room has moved through the unmirrored picture since the gimbal looked at `then`, in shares of
/// the picture's width and height.
[[nodiscard]] QPointF ShiftByPtzDelta(GimbalAngles then, GimbalAngles now, const PictureForm& form);

/// The area in the live picture while the gimbal looks at `now`. It may lie outside.
[[nodiscard]] QRect ComputeSecondRect(const ForbiddenArea& area, GimbalAngles now, const PictureForm& form);

/// The area on the strip; empty when it lies above or below the panorama. Without a map it is an estimate.
[[nodiscard]] QRect PanoRectFromArea(const ForbiddenArea& area, const PictureForm& form, PanoramaMap* map);

}  // namespace Webcam
