#pragma once

#include <QRect>

#include "desktop/areas/gimbal.h"
#include "uvc/camera_records.h"

namespace Webcam {

/// A place in the room at which tracking pauses, as a camera keeps it: a rectangle of its picture, and where
/// the gimbal looked then. It holds the camera's own bytes, so that what isn't edited goes back unchanged.
class ForbiddenArea {
public:
    /// A camera keeps so many.
    static constexpr int kMost = 6;
    /// The picture's width and its height in the units of rect().
    static constexpr int kWhole = 10000;

    explicit ForbiddenArea(const uvc::UVCForbiddenArea& record);
    /// A working area that has no place yet.
    explicit ForbiddenArea(int id);

    [[nodiscard]] uvc::UVCForbiddenArea record() const;

    [[nodiscard]] int id() const { return bytes_[0] & ~kWorking; }
    [[nodiscard]] bool working() const { return (bytes_[0] & kWorking) != 0; }
    [[nodiscard]] GimbalAngles angles() const;
    [[nodiscard]] QRect rect() const;
    /// In the pixels of a picture of this size.
    [[nodiscard]] QRect rectIn(QSize picture) const;

    void setWorking(bool working);
    /// The rectangle is in the pixels of a picture of this size, and inside it.
    void place(QRect rect, QSize picture, GimbalAngles angles);

private:
    static constexpr std::uint8_t kWorking = 0x80;

    std::array<std::uint8_t, sizeof(uvc::UVCForbiddenArea)> bytes_{};
};

}  // namespace Webcam
