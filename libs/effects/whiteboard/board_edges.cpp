#include "effects/whiteboard/board_edges.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <numeric>
#include <vector>

namespace vexa::aimeeting {
namespace {

/// The middle of an edge lies within this share of the picture from its border.
constexpr double kEdgeBand = 0.2;
/// A tilted edge leaves the picture within this share of the border's ends, or not at all.
constexpr double kBorderReach = 0.3;
/// It keeps the slopes of upright lines, and the crossings of level ones, finite.
constexpr double kTiny = 2e-10;

/// In double precision, because the slope of an upright line would swallow its other numbers in single.
struct Line {
    explicit Line(const Segment& segment)
        : point(segment.from), slope((segment.to.y - point.y) / (segment.to.x - point.x + kTiny)) {}

    [[nodiscard]] double yAt(double x) const { return point.y + slope * (x - point.x); }
    [[nodiscard]] double xAt(double y) const { return point.x + (y - point.y) / (slope + kTiny); }

    cv::Point2d point;
    double slope;
};

struct Edges {
    std::vector<Line> top, bottom, left, right;
};

template <class Items, class Value>
double medianOf(const Items& items, Value valueOf) {
    std::vector<double> values(items.size());
    std::ranges::transform(items, values.begin(), valueOf);
    std::ranges::sort(values);
    return std::midpoint(values[(values.size() - 1) / 2], values[values.size() / 2]);
}

/// Tells the items whose value is no further from the median than half of them are.
template <class Items, class Value>
auto typicalOf(const Items& items, Value valueOf) {
    const double median = medianOf(items, valueOf);
    const auto deviation = [=](const auto& item) { return std::abs(std::invoke(valueOf, item) - median); };
    return [=, usual = medianOf(items, deviation)](const auto& item) { return deviation(item) <= usual; };
}

/// For a line in the half of the picture at its start or its end: `middle` is where it passes the picture's
/// middle and `exit` where it crosses that border, each as a share of the picture's side.
bool runsAlongBorder(bool atStart, double middle, double exit) {
    const double depth = atStart ? middle : 1 - middle;
    return depth > 0 && depth < kEdgeBand && (exit <= kBorderReach || exit >= 1 - kBorderReach);
}

Edges edgesAmong(std::span<const Segment> segments, cv::Size2d picture) {
    const auto [width, height] = picture;
    Edges edges;
    for (const Segment& segment : segments) {
        const Line line(segment);
        if (std::abs(line.slope) < height / width) {
            const bool top = std::max(segment.from.y, segment.to.y) < height / 2;
            if (runsAlongBorder(top, line.yAt(width / 2) / height, line.xAt(top ? 0 : height) / width))
                (top ? edges.top : edges.bottom).push_back(line);
        } else if (std::abs(line.slope) > height / width) {
            const bool left = std::max(segment.from.x, segment.to.x) < width / 2;
            if (runsAlongBorder(left, line.xAt(height / 2) / width, line.yAt(left ? 0 : width) / height))
                (left ? edges.left : edges.right).push_back(line);
        }
    }
    return edges;
}

/// The lines of two opposite edges, without those whose slope is unusual for their edge.
std::vector<Line> typicalLines(const std::vector<Line>& first, const std::vector<Line>& second) {
    std::vector<Line> lines;
    for (const std::vector<Line>* edge : {&first, &second})
        std::ranges::copy_if(*edge, std::back_inserter(lines), typicalOf(*edge, &Line::slope));
    return lines;
}

cv::Point2d crossingOf(const Line& level, const Line& upright) {
    const double x = (level.yAt(0) - upright.yAt(0)) / (upright.slope - level.slope);
    return {x, level.yAt(x)};
}

std::optional<cv::Point2f> meanWithoutOutliers(std::vector<cv::Point2d> points) {
    if (points.size() > 2) {
        const auto typicalX = typicalOf(points, &cv::Point2d::x);
        const auto typicalY = typicalOf(points, &cv::Point2d::y);
        const auto isOutlier = [&](cv::Point2d point) { return !typicalX(point) || !typicalY(point); };
        // Where two lines cross two others at a slant, each crossing is the outermost in one direction.
        if (!std::ranges::all_of(points, isOutlier)) std::erase_if(points, isOutlier);
    }
    if (points.empty()) return std::nullopt;
    return std::accumulate(points.begin(), points.end(), cv::Point2d()) / static_cast<double>(points.size());
}

}  // namespace

std::optional<FoundCorners> cornersOfEdges(std::span<const Segment> segments, cv::Size picture) {
    const Edges edges = edgesAmong(segments, picture);
    if (edges.top.empty() || edges.bottom.empty() || edges.left.empty() || edges.right.empty())
        return std::nullopt;

    std::array<std::vector<cv::Point2d>, 4> quadrants;
    const std::vector<Line> uprights = typicalLines(edges.left, edges.right);
    for (const Line& level : typicalLines(edges.top, edges.bottom)) {
        for (const Line& upright : uprights) {
            const cv::Point2d point = crossingOf(level, upright);
            const bool right = point.x > picture.width / 2.0;
            const bool top = point.y < picture.height / 2.0;
            quadrants[top ? (right ? 1 : 0) : (right ? 2 : 3)].push_back(point);
        }
    }
    FoundCorners corners;
    std::ranges::transform(quadrants, corners.begin(), meanWithoutOutliers);
    return corners;
}

}  // namespace vexa::aimeeting
