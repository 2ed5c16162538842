#include "desktop/overlays/editor/overlay_gesture.h"

#include <QLineF>
#include <QtMath>

#include "desktop/overlays/content/overlay_helper.h"

namespace Webcam {
namespace {

using namespace overlayUtils;
using namespace std::chrono_literals;

constexpr double kRightAngle = 90;
constexpr double kSnapWithin = 2;
constexpr double kSnapAgainBeyond = 3;
constexpr auto kSnapHeld = 200ms;

/// From the centre of an upright frame to its corner on the side of `direction`.
QPointF cornerTowards(QPointF direction, QSizeF size) {
    return {std::copysign(size.width() / 2, direction.x()), std::copysign(size.height() / 2, direction.y())};
}

double degreesBetween(double one, double other) {
    return std::abs(signedRotation(one - other));
}

}  // namespace

OverlayGesture::OverlayGesture(const Start& start) : start_(start), frame_(start.frame) {
    const QPointF grabbed = rotated(start.pointer - frame_.box.center(), -frame_.rotation);
    fixedCorner_ = frame_.pointAt(-cornerTowards(grabbed, frame_.box.size()));
}

void OverlayGesture::follow(QPointF pointer, Time now) {
    if (!changed_ && pointer == start_.pointer) return;
    switch (start_.kind) {
        case Kind::Move:
            frame_.box = start_.frame.box.translated(pointer - start_.pointer);
            break;
        case Kind::Resize:
            resize(pointer);
            break;
        case Kind::Rotate:
            rotate(pointer, now);
            break;
    }
    frame_ = clampRotatedRectToVisibleArea(frame_, start_.picture);
    changed_ = changed_ || frame_.box != start_.frame.box || frame_.rotation != start_.frame.rotation;
}

void OverlayGesture::resize(QPointF pointer) {
    const QSizeF before = start_.frame.box.size();
    const QSizeF largest = start_.largestFrame.expandedTo(kSmallestFrame);
    const double least =
        std::max(kSmallestFrame.width() / before.width(), kSmallestFrame.height() / before.height());
    const double most = std::min(largest.width() / before.width(), largest.height() / before.height());
    const double wanted =
        QLineF(fixedCorner_, pointer).length() / std::max(QLineF(fixedCorner_, start_.pointer).length(), 1.0);
    scale_ = std::max(least, std::min(wanted, most));
    // Past the fixed corner the frame lies on its other side.
    const QPointF side = rotated(pointer - fixedCorner_, -frame_.rotation);
    frame_.box.setSize(before * scale_);
    frame_.box.moveCenter(fixedCorner_ + rotated(cornerTowards(side, frame_.box.size()), frame_.rotation));
}

void OverlayGesture::rotate(QPointF pointer, Time now) {
    if (now < snapEnds_) return;
    const QPointF arm = pointer - frame_.box.center();
    // The handle hangs below the upright frame.
    const double angle = qRadiansToDegrees(std::atan2(arm.y(), arm.x())) - kRightAngle;
    if (snappedTo_ && degreesBetween(angle, *snappedTo_) > kSnapAgainBeyond) snappedTo_.reset();
    const double nearest = OverlayHelper::normalizedRotation(std::round(angle / kRightAngle) * kRightAngle);
    // Whole degrees, as the user reads them beside the handle.
    if (snappedTo_ != nearest && std::round(degreesBetween(angle, nearest)) <= kSnapWithin) {
        snappedTo_ = frame_.rotation = nearest;
        snapEnds_ = now + kSnapHeld;
    } else {
        frame_.rotation = OverlayHelper::normalizedRotation(angle);
    }
}

}  // namespace Webcam
