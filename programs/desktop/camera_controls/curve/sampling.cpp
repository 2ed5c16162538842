/*
 * Samples a spline in two ways: displayLine() for the canvas, cameraTable() for the camera. Both
 * take their points from sample(), which drops what can't be used, and both correct places where
 * the curve turns back between its control points. y runs downwards and output upwards, so the
 * table turns each y over. The end of the display line caps the table, so the line has to come
 * from the same spline.
 */
#include "desktop/camera_controls/curve/sampling.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace Webcam {
namespace {

using Table = std::vector<std::uint16_t>;

constexpr int kLinePoints = 1024;
constexpr std::size_t kLevels = 256;
constexpr int kHighest = 1023;

std::optional<QPointF> sample(const Spline& spline, float t, int segment) {
    const QPointF point = spline.GetPoint(t, segment);
    const bool atOrigin = point.x() == 0 && point.y() == 0;
    // Written so that a NaN x fails too. (0, 0) is also GetPoint()'s answer for a segment it
    // doesn't have.
    if (!std::isfinite(point.y()) || !(point.x() >= 0 && point.x() <= 1) || atOrigin) return std::nullopt;
    return QPointF(point.x(), std::clamp(point.y(), 0.0, 1.0));
}

bool isNeutral(const CurvePoints& points) {
    return points.size() < 2 || (points.size() == 2 && points[0].y() == 1 && points[1].y() == 0);
}

Table straightTable() {
    Table table(kLevels);
    for (std::size_t level = 0; level < kLevels; ++level)
        table[level] = static_cast<std::uint16_t>(4 * level);
    return table;
}

/// `top` is the least y that counts.
Table sampledTable(const Spline& spline, const CurvePoints& points, double top) {
    Table table;
    for (int segment = 0; segment < spline.SegmentCount(); ++segment) {
        // A segment from x 0.25 to 0.5 gets 64 of the 256 levels.
        const double levels = (points[segment + 1].x() - points[segment].x()) * kLevels;
        // For y 0.25 this is 1023 - 255 = 768.
        const int valueAtEnd = kHighest - static_cast<int>(points[segment + 1].y() * kHighest);
        for (int level = 0; level < levels; ++level) {
            const auto point = sample(spline, static_cast<float>(level / levels), segment);
            if (!point) continue;
            double value = (1 - std::max(point->y(), top)) * kHighest;
            // After 500, a value of 490 becomes 501, unless valueAtEnd is less.
            if (!table.empty() && value < table.back()) value = std::min(table.back() + 1, valueAtEnd);
            table.push_back(static_cast<std::uint16_t>(std::clamp<double>(value, 0, kHighest)));
        }
    }
    return table;
}

}  // namespace

CurvePoints displayLine(const Spline& spline) {
    CurvePoints line;
    line.reserve(kLinePoints);
    for (int segment = 0; segment < spline.SegmentCount(); ++segment) {
        // Three segments get 341 steps each. The step at t = 1 is left out, as the next segment
        // begins there.
        const int steps = kLinePoints / spline.SegmentCount();
        for (int step = 0; step < steps; ++step) {
            const auto point = sample(spline, static_cast<float>(step) / static_cast<float>(steps), segment);
            if (!point) continue;
            const QPointF before = line.isEmpty() ? *point : line.last();
            line.append({std::max(point->x(), before.x()), std::min(point->y(), before.y())});
        }
    }
    return line;
}

Table cameraTable(const Spline& spline, const CurvePoints& line) {
    const CurvePoints points = spline.controlPoints();
    Table table =
        isNeutral(points) ? Table{} : sampledTable(spline, points, line.isEmpty() ? 0 : line.last().y());
    if (table.empty()) table = straightTable();
    // Dropped samples can leave the table short: it goes on by one a level, up to 1023.
    while (table.size() < kLevels)
        table.push_back(static_cast<std::uint16_t>(std::min(table.back() + 1, kHighest)));
    // The straight table alone would end at 4 * 255 = 1020.
    if (!points.isEmpty() && points.last().y() == 0) table[kLevels - 1] = kHighest;
    return table;
}

}  // namespace Webcam
