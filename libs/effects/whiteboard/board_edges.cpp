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

enum Edge { kTop, kBottom, kLeft, kRight };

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

/// The edge to which a segment can belong.
std::optional<Edge> edgeOf(const Segment& segment, cv::Size2d picture) {
    const auto [width, height] = picture;
    const Line line(segment);
    if (std::abs(line.slope) < height / width) {
        const bool top = std::max(segment.from.y, segment.to.y) < height / 2;
        if (runsAlongBorder(top, line.yAt(width / 2) / height, line.xAt(top ? 0 : height) / width))
            return top ? kTop : kBottom;
    } else if (std::abs(line.slope) > height / width) {
        const bool left = std::max(segment.from.x, segment.to.x) < width / 2;
        if (runsAlongBorder(left, line.xAt(height / 2) / width, line.yAt(left ? 0 : width) / height))
            return left ? kLeft : kRight;
    }
    return std::nullopt;
}

/// The lines of two opposite edges, without those whose slope is unusual for their edge.
std::vector<Line> typicalLines(const std::vector<Segment>& first, const std::vector<Segment>& second) {
    std::vector<Line> typical;
    for (const std::vector<Segment>* edge : {&first, &second}) {
        const std::vector<Line> lines(edge->begin(), edge->end());
        std::ranges::copy_if(lines, std::back_inserter(typical), typicalOf(lines, &Line::slope));
    }
    return typical;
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

BoardEdges::BoardEdges(std::span<const Segment> segments, cv::Size picture) : picture_(picture) {
    for (const Segment& segment : segments) {
        if (const auto edge = edgeOf(segment, picture)) edges_[*edge].push_back(segment);
    }
}

void BoardEdges::fillMissing(std::span<const Segment> segments) {
    const BoardEdges candidates(segments, picture_);
    for (const Edge edge : {kTop, kBottom, kLeft, kRight}) {
        if (!edges_[edge].empty() || candidates.edges_[edge].empty()) continue;
        const auto tilt = [level = edge == kTop || edge == kBottom](const Segment& segment) {
            const cv::Point2f along = segment.to - segment.from;
            return std::abs(level ? along.y : along.x) / cv::norm(along);
        };
        edges_[edge] = {std::ranges::min(candidates.edges_[edge], {}, tilt)};
    }
}

bool BoardEdges::complete() const {
    return std::ranges::none_of(edges_, &std::vector<Segment>::empty);
}

FoundCorners BoardEdges::corners() const {
    std::array<std::vector<cv::Point2d>, 4> quadrants;
    const std::vector<Line> uprights = typicalLines(edges_[kLeft], edges_[kRight]);
    for (const Line& level : typicalLines(edges_[kTop], edges_[kBottom])) {
        for (const Line& upright : uprights) {
            const cv::Point2d point = crossingOf(level, upright);
            const bool right = point.x > picture_.width / 2.0;
            const bool top = point.y < picture_.height / 2.0;
            quadrants[top ? (right ? 1 : 0) : (right ? 2 : 3)].push_back(point);
        }
    }
    FoundCorners corners;
    std::ranges::transform(quadrants, corners.begin(), meanWithoutOutliers);
    return corners;
}

}  // namespace vexa::aimeeting
