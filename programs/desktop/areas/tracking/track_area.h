#pragma once

#include "desktop/areas/gimbal.h"
#include "uvc/camera_records.h"

namespace Webcam {

/// An edge of the tracking area as the user sees it. The numbers are those of the editor's `editState`.
enum class AreaEdge { Top = 1, Bottom = 2, Left = 3, Right = 4 };

/// A camera's tracking area as its user sees it: the camera keeps limits of yaw and pitch, and which of them
/// is the left one depends on how it is mounted. Angles are tenths of a degree, to the right and upwards.
class TrackArea {
public:
    /// Between opposite edges.
    static constexpr int kLeastSize = 100;

    uvc::UVCTrackAreaInfo record;
    int rotation = 0;  ///< Quarter turns.

    [[nodiscard]] static bool isSide(AreaEdge edge) {
        return edge == AreaEdge::Left || edge == AreaEdge::Right;
    }

    [[nodiscard]] int angleOf(AreaEdge edge) const;
    /// Where the edge would lie if it went through this position.
    [[nodiscard]] int angleAt(AreaEdge edge, GimbalAngles position) const;
    /// The position moved straight onto the edge.
    [[nodiscard]] GimbalAngles onEdge(AreaEdge edge, GimbalAngles position) const;
    /// The nearest position through which the edge may go; the position itself if it is far enough from the
    /// opposite edge.
    [[nodiscard]] GimbalAngles nearestAllowed(AreaEdge edge, GimbalAngles position) const;

    void moveEdge(AreaEdge edge, GimbalAngles position);
    /// The limits for every mounting become those of the factory.
    void reset();

private:
    [[nodiscard]] GimbalAngles withAngle(AreaEdge edge, GimbalAngles position, int angle) const;
};

}  // namespace Webcam
