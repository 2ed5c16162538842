#pragma once

#include <QList>
#include <QPointF>

namespace Webcam {

/// Points of a tone curve lie as on its canvas: x from 0 to 1 to the right, y from 0 to 1 downwards.
using CurvePoints = QList<QPointF>;

/// A smooth line through control points. Segment i runs from control point i to the next one.
class Spline {
public:
    enum class Type { UniformCatmullRom = 0, Straight = 2, Hermite = 3, CentripetalCatmullRom = 4 };

    /// Takes two points or more.
    explicit Spline(CurvePoints controlPoints);

    [[nodiscard]] int SegmentCount() const { return static_cast<int>(points_.size()) - 3; }
    /// `t` goes from 0 to 1 along the segment. Where two points coincide the result is not a number.
    [[nodiscard]] QPointF GetPoint(float t, int segment, Type type = Type::CentripetalCatmullRom) const;
    [[nodiscard]] CurvePoints controlPoints() const { return points_.mid(1, points_.size() - 2); }

    // None of these changes the direction in which the line leaves its two ends.
    void AddPoint(int index, QPointF point) { points_.insert(index + 1, point); }
    void DelPoint(int index);
    void movePoint(int index, QPointF point) { points_[index + 1] = point; }

private:
    CurvePoints points_;  ///< The control points, and one more beyond each end.
};

}  // namespace Webcam
