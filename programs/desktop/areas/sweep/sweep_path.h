#pragma once

#include <QSize>
#include <array>

#include "desktop/areas/gimbal.h"

namespace Webcam {

/// The pixels in which the editor shows a panorama.
inline constexpr QSize kPanoramaStrip(530, 62);

/// The way that the gimbal takes through the room, and so what runs along the panorama: the yaw, or the pitch
/// for the portrait picture of a camera that lies on its side.
class SweepPath {
public:
    static constexpr int kStops = 7;

    /// A direction as the stitcher has it, in degrees along its row of pictures and above that row.
    struct Direction {
        float yaw = 0;
        float pitch = 0;
    };

    explicit SweepPath(const PictureForm& form) : form_(form) {}

    /// The gimbal's angles at a stop of a sweep that began at `start`.
    [[nodiscard]] GimbalAngles stop(int number, GimbalAngles start) const;
    [[nodiscard]] Direction directionOf(GimbalAngles angles) const;

    /// The user is shown the panorama with left and right exchanged.
    [[nodiscard]] bool showsMirrored() const { return form_.mirrored || form_.rotation == 2; }
    /// Where the gimbal looks in the shown panorama: 0 is the stop at its left end, 1 that at its right.
    [[nodiscard]] double shareOf(GimbalAngles angles) const;
    /// The angles turned along the path to such a share.
    [[nodiscard]] GimbalAngles atShare(double share, GimbalAngles angles) const;

private:
    [[nodiscard]] const std::array<int, kStops>& stops() const;
    [[nodiscard]] bool sweepsPitch() const;
    [[nodiscard]] int GimbalAngles::*sweptAngle() const;
    /// In tenths of a degree.
    [[nodiscard]] int aboveLevel(GimbalAngles angles) const;
    [[nodiscard]] double shareOfWay(GimbalAngles angles) const;

    PictureForm form_;
};

}  // namespace Webcam
