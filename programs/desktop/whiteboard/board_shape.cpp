/*
 * Holds a four-cornered outline that the pointer can reshape. Corners are read by index modulo
 * four, which closes the ring, and each accepted change writes corners_ before it emits
 * pointsChanged, so listeners read the new outline.
 */
#include "desktop/whiteboard/board_shape.h"

#include <QLineF>
#include <QRectF>

namespace Webcam {
namespace {

constexpr double kEdgeReach = 2;

double distanceToEdge(QPointF point, QPointF from, QPointF to) {
    const QPointF along = to - from;
    const double squaredLength = QPointF::dotProduct(along, along);
    // Two corners on the same spot make an edge of no length; share 0 then measures to that spot
    // instead of dividing by zero.
    const double share = squaredLength > 0 ? QPointF::dotProduct(point - from, along) / squaredLength : 0;
    return QLineF(point, from + std::clamp(share, 0.0, 1.0) * along).length();
}

}  // namespace

void BoardShape::setPoints(const QList<QPointF>& points) {
    if (points.size() != 4) return;
    corners_ = points;
    emit pointsChanged();
}

bool BoardShape::valid() const {
    return std::ranges::all_of(std::array{0, 1, 2, 3}, [this](int k) {
        const QPointF arriving = corner(k) - corner(k + 3);
        const QPointF leaving = corner(k + 1) - corner(k);
        // The cross product must be above zero at each corner, which is a clockwise turn as y
        // grows downwards. Corners in line or on one spot fail.
        return leaving.x() * arriving.y() < arriving.x() * leaving.y();
    });
}

QPointF BoardShape::middle() const {
    QPointF crossing;
    if (QLineF(corner(0), corner(2)).intersects({corner(1), corner(3)}, &crossing) == QLineF::NoIntersection)
        qDebug("Lines are parallel");
    return crossing;
}

int BoardShape::edgeAt(QPointF point) const {
    for (int edge = 0; edge < 4; ++edge) {
        if (distanceToEdge(point, corner(edge), corner(edge + 1)) <= kEdgeReach) return edge;
    }
    return -1;
}

void BoardShape::moveCorner(int corner, QPointF to) {
    // An area_ that was never set is (-1, -1); with the lower bound applied last, the corner still
    // lands on 0.
    corners_[corner] = {std::max(0.0, std::min(to.x(), area_.width())),
                        std::max(0.0, std::min(to.y(), area_.height()))};
    emit pointsChanged();
}

bool BoardShape::shift(std::initializer_list<int> corners, QPointF by) {
    const QRectF area({}, area_);
    // All corners are tested before one moves, so a refused shift leaves the outline whole.
    if (!std::ranges::all_of(corners, [&](int k) { return area.contains(corner(k) + by); })) return false;
    for (const int k : corners)
        corners_[k] += by;
    emit pointsChanged();
    return true;
}

}  // namespace Webcam

#include "moc_board_shape.cpp"
