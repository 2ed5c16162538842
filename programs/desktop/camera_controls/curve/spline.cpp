/*
 * Computes points on a line through control points. The constructor adds one point beyond each
 * end, so that the first and last segments also have the four neighbours that pointOf() needs.
 * Control points therefore sit one place further on in points_ than their index says. GetPoint()
 * picks the four points of a segment, and pointOf() blends them by the formula of the chosen type.
 */
#include "desktop/camera_controls/curve/spline.h"

#include <QVector2D>
#include <array>
#include <cmath>

#include "desktop/common/log.h"

namespace Webcam {
namespace {

/// The four points that shape a segment, in single precision.
using Neighbours = std::array<QVector2D, 4>;

QVector2D centripetal(const Neighbours& p, float t) {
    std::array<float, 4> knot{};
    // The fourth root of the squared length is the square root of the distance: points 0.25 apart
    // get knots 0.5 apart.
    for (std::size_t i = 1; i < knot.size(); ++i)
        knot[i] = knot[i - 1] + std::pow((p[i] - p[i - 1]).lengthSquared(), 0.25F);
    // t from 0 to 1 covers only the stretch between p[1] and p[2].
    const float u = knot[1] + (knot[2] - knot[1]) * t;
    const auto between = [&](QVector2D from, QVector2D to, std::size_t first, std::size_t last) {
        const QVector2D sum = (knot[last] - u) * from + (u - knot[first]) * to;
        const float span =
            knot[last] - knot[first];  // 0 between points that coincide, which QVector2D forbids.
        return QVector2D(sum.x() / span, sum.y() / span);
    };
    const QVector2D middle = between(p[1], p[2], 1, 2);
    return between(between(between(p[0], p[1], 0, 1), middle, 0, 2),
                   between(middle, between(p[2], p[3], 2, 3), 1, 3), 1, 2);
}

QVector2D pointOf(const Neighbours& p, float t, Spline::Type type) {
    const float t2 = t * t;
    const float t3 = t2 * t;
    switch (type) {
        case Spline::Type::CentripetalCatmullRom:
            return centripetal(p, t);
        case Spline::Type::UniformCatmullRom:
            return 0.5F * (p[0] * (2 * t2 - t3 - t) + p[1] * (3 * t3 - 5 * t2 + 2) +
                           p[2] * (4 * t2 - 3 * t3 + t) + p[3] * (t3 - t2));
        case Spline::Type::Straight:
            return p[1] + (p[2] - p[1]) * t;
        case Spline::Type::Hermite:
            // Here p[0] and p[2] are the ends, p[1] and p[3] the slopes at them.
            return p[0] * (2 * t3 - 3 * t2 + 1) + p[2] * (3 * t2 - 2 * t3) + p[1] * (t3 - 2 * t2 + t) +
                   p[3] * (t3 - t2);
    }
    return {};
}

}  // namespace

Spline::Spline(CurvePoints controlPoints) : points_(std::move(controlPoints)) {
    constexpr QPointF kOnwards(0.1, -0.1);
    if (points_.size() < 2) {
        LOG_W() << "assert failed!";
        // SegmentCount() is negative now, so GetPoint() refuses every segment.
        return;
    }
    // For the neutral curve the two extra points are (-0.1, 1.1) and (1.1, -0.1).
    points_.prepend(points_.first() - kOnwards);
    points_.append(points_.last() + kOnwards);
}

QPointF Spline::GetPoint(float t, int segment, Type type) const {
    if (segment < 0 || segment >= SegmentCount()) {
        LOG_W() << "assert failed!";
        return {};
    }
    const auto at = [&](int step) { return QVector2D(points_[segment + step]); };
    return pointOf({at(0), at(1), at(2), at(3)}, t, type).toPointF();
}

void Spline::DelPoint(int index) {
    // The two extra points don't count as control points.
    if (index < 0 || index >= points_.size() - 2) {
        LOG_W() << "assert failed!";
        return;
    }
    points_.removeAt(index + 1);
}

}  // namespace Webcam
