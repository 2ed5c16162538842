#include "desktop/overlays/editor/overlay_utils.h"

#include <QPolygonF>
#include <QTransform>

#include "desktop/overlays/content/overlay_helper.h"

namespace Webcam::overlayUtils {
namespace {

constexpr double kMinOverlayVisibleSize = 20;

/// The lower limit wins where the two cross.
double within(double value, double lowest, double highest) {
    return std::max(lowest, std::min(value, highest));
}

/// The part of a convex polygon where `depth` isn't negative.
template <class Depth>
QPolygonF cut(const QPolygonF& polygon, Depth depth) {
    QPolygonF kept;
    for (qsizetype i = 0; i < polygon.size(); ++i) {
        const QPointF from = polygon[i];
        const QPointF to = polygon[(i + 1) % polygon.size()];
        if (depth(from) >= 0) kept += from;
        if ((depth(from) >= 0) != (depth(to) >= 0))
            kept += from + (to - from) * depth(from) / (depth(from) - depth(to));
    }
    return kept;
}

double areaOf(const QPolygonF& polygon) {
    double twice = 0;
    for (qsizetype i = 0; i < polygon.size(); ++i) {
        const QPointF next = polygon[(i + 1) % polygon.size()];
        twice += polygon[i].x() * next.y() - next.x() * polygon[i].y();
    }
    return std::abs(twice) / 2;
}

double visibleArea(const Frame& frame, QSizeF picture) {
    QPolygonF shown;
    const QRectF& box = frame.box;
    for (const QPointF corner : {box.topLeft(), box.topRight(), box.bottomRight(), box.bottomLeft()})
        shown += frame.pointAt(corner - box.center());
    shown = cut(shown, [](QPointF point) { return point.x(); });
    shown = cut(shown, [picture](QPointF point) { return picture.width() - point.x(); });
    shown = cut(shown, [](QPointF point) { return point.y(); });
    shown = cut(shown, [picture](QPointF point) { return picture.height() - point.y(); });
    return areaOf(shown);
}

}  // namespace

QPointF Frame::pointAt(QPointF offset) const {
    return box.center() + rotated(offset, rotation);
}

QPointF rotated(QPointF point, double degrees) {
    return QTransform().rotate(degrees).map(point);
}

double signedRotation(double degrees) {
    const double turn = OverlayHelper::normalizedRotation(degrees);
    return turn > 180 ? turn - 360 : turn;
}

QRectF restBox(const QRectF& place, QSizeF picture) {
    const QSizeF size(finiteOrZero(place.width()) * picture.width(),
                      finiteOrZero(place.height()) * picture.height());
    QRectF box({}, size.expandedTo(kSmallestFrame));
    box.moveCenter({finiteOrZero(place.x()) * picture.width(), finiteOrZero(place.y()) * picture.height()});
    return box;
}

Frame restFrame(const OverlayItemData& item, QSizeF picture) {
    return {.box = restBox({item.x, item.y, item.width, item.height}, picture),
            .rotation = OverlayHelper::normalizedRotation(item.rotation)};
}

Frame clampRotatedRectToVisibleArea(Frame frame, QSizeF picture) {
    constexpr int kBisectionSteps = 24;
    QRectF& box = frame.box;
    const QSizeF kept =
        box.size().boundedTo(picture).boundedTo({kMinOverlayVisibleSize, kMinOverlayVisibleSize});
    box.moveTo(within(box.x(), kept.width() - box.width(), picture.width() - kept.width()),
               within(box.y(), kept.height() - box.height(), picture.height() - kept.height()));
    const auto showsEnoughAt = [&](QPointF centre) {
        box.moveCenter(centre);
        return visibleArea(frame, picture) + 0.5 >= kept.width() * kept.height();
    };
    QPointF outer = box.center();
    QPointF inner = QRectF({}, picture).center();
    if (showsEnoughAt(outer) || !showsEnoughAt(inner)) return frame;
    for (int step = 0; step < kBisectionSteps; ++step) {
        const QPointF between = (outer + inner) / 2;
        (showsEnoughAt(between) ? inner : outer) = between;
    }
    box.moveCenter(inner);
    return frame;
}

QRectF selectionExtent(const OverlayItemData& item, QSizeF picture) {
    constexpr double kUnsized = 60;
    constexpr double kLeastHeight = 44;
    constexpr QRectF kHandle(-12, 12, 24, 24);  // From the middle of the frame's lower edge.
    const Frame frame = restFrame(item, picture);
    const QSizeF size(item.width > 0 ? frame.box.width() : kUnsized,
                      item.height > 0 ? frame.box.height() : kUnsized);
    const QTransform turn = QTransform().rotate(frame.rotation);
    const double half = std::max(kLeastHeight, turn.mapRect(QRectF({}, size)).height()) / 2;
    const QRectF handle = turn.mapRect(kHandle.translated(0, size.height() / 2));
    const QRectF extent(QPointF(0, std::min(-half, handle.top())),
                        QPointF(0, std::max(half, handle.bottom())));
    return extent.translated(frame.box.center());
}

QPointF placeToolbar(QSizeF toolbar, const QRectF& extent, QSizeF picture, const QRectF& host) {
    constexpr double kMargin = 16;
    constexpr double kGap = 14;
    const double side = std::clamp((host.width() - toolbar.width()) / 2, 0.0, kMargin);
    const double x =
        within(extent.x() - toolbar.width() / 2, host.left() + side, host.right() - toolbar.width() - side);
    for (const double y : {extent.top() - toolbar.height() - kGap, extent.bottom() + kGap})
        if (y >= kMargin && y <= picture.height() - toolbar.height() - kMargin) return {x, y};
    return {x, within(kMargin, host.top() + kMargin, host.bottom() - toolbar.height() - kMargin)};
}

}  // namespace Webcam::overlayUtils
