/*
 * Reads and writes an area's fields in place in the camera's record, as little-endian 16-bit
 * numbers. place() turns the pixels of a picture into ten-thousandths of its sides, and rectIn()
 * turns them back for a picture of whatever size is shown.
 */
#include "desktop/areas/forbidden/forbidden_area.h"

#include <QtEndian>
#include <bit>

namespace Webcam {
namespace {

// Each has 16 bits. The id and two reserved bytes come before them.
enum Offset : std::size_t { kYawAt = 3, kPitchAt = 5, kXAt = 7, kYAt = 9, kWidthAt = 11, kHeightAt = 13 };

}  // namespace

ForbiddenArea::ForbiddenArea(const uvc::UVCForbiddenArea& record)
    : bytes_(std::bit_cast<decltype(bytes_)>(record)) {}

// The flag shares the first byte with the id, so an id must stay below 0x80. The other bytes are
// zero, which leaves rect() empty until place() is called.
ForbiddenArea::ForbiddenArea(int id) : bytes_{static_cast<std::uint8_t>(id | kWorking)} {}

uvc::UVCForbiddenArea ForbiddenArea::record() const {
    return std::bit_cast<uvc::UVCForbiddenArea>(bytes_);
}

GimbalAngles ForbiddenArea::angles() const {
    return {qFromLittleEndian<qint16>(&bytes_[kYawAt]), qFromLittleEndian<qint16>(&bytes_[kPitchAt])};
}

QRect ForbiddenArea::rect() const {
    const auto at = [this](Offset offset) { return int{qFromLittleEndian<quint16>(&bytes_[offset])}; };
    return {at(kXAt), at(kYAt), at(kWidthAt), at(kHeightAt)};
}

/// It rounds, so that the pixels that place() was given come out again.
QRect ForbiddenArea::rectIn(QSize picture) const {
    // In a picture 530 wide, x = 100 is stored as 1886. That gives 99.96 pixels, which without the
    // added half would become 99.
    const auto pixels = [](int units, int side) { return (units * side + kWhole / 2) / kWhole; };
    const QRect units = rect();
    return {pixels(units.x(), picture.width()), pixels(units.y(), picture.height()),
            pixels(units.width(), picture.width()), pixels(units.height(), picture.height())};
}

void ForbiddenArea::setWorking(bool working) {
    // id() drops the old flag, so the bit can be cleared as well as set.
    bytes_[0] = static_cast<std::uint8_t>(id() | (working ? kWorking : 0));
}

void ForbiddenArea::place(QRect rect, QSize picture, GimbalAngles angles) {
    const auto put = [this](Offset offset, int value) {
        qToLittleEndian(static_cast<quint16>(value), &bytes_[offset]);
    };
    put(kYawAt, angles.yaw);
    put(kPitchAt, angles.pitch);
    put(kXAt, rect.x() * kWhole / picture.width());
    put(kYAt, rect.y() * kWhole / picture.height());
    put(kWidthAt, rect.width() * kWhole / picture.width());
    put(kHeightAt, rect.height() * kWhole / picture.height());
}

}  // namespace Webcam
