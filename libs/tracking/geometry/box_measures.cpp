#include "tracking/geometry/box_measures.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "tracking/geometry/boxes.h"

namespace vexa {
namespace {

constexpr double kCrowdingIoU = 0.05;
constexpr double kOccludingGIoU = 0.05;
constexpr double kOccludingCover = 0.1;

double share(double part, double whole) {
    return whole > 0 ? part / whole : 0;
}

double commonArea(const cv::Rect2d& a, const cv::Rect2d& b) {
    return util::BoxIntersection(a, b).area();
}

double unionArea(const cv::Rect2d& a, const cv::Rect2d& b) {
    return a.area() + b.area() - commonArea(a, b);
}

/// Whether the test holds for the box at `index` and any other one.
template <class Test>
bool holdsWithAnother(std::span<const cv::Rect2d> boxes, std::size_t index, Test test) {
    const cv::Rect2d& box = boxes[index];
    return std::ranges::any_of(boxes,
                               [&](const cv::Rect2d& other) { return &other != &box && test(box, other); });
}

bool isCrowded(std::span<const cv::Rect2d> boxes, std::size_t index) {
    return holdsWithAnother(boxes, index, [](const cv::Rect2d& box, const cv::Rect2d& other) {
        return util::BoxIoU(box, other) > kCrowdingIoU;
    });
}

}  // namespace

namespace util {

cv::Rect2d BoxIntersection(const cv::Rect2d& a, const cv::Rect2d& b) {
    return a & b;
}

double BoxIoU(const cv::Rect2d& a, const cv::Rect2d& b) {
    return share(commonArea(a, b), unionArea(a, b));
}

double BoxGIoU(const cv::Rect2d& a, const cv::Rect2d& b) {
    const double enclosing = (a | b).area();
    return BoxIoU(a, b) - share(enclosing - unionArea(a, b), enclosing);
}

double BoxVerticalIoU(const cv::Rect2d& a, const cv::Rect2d& b) {
    const double common = std::min(a.br().y, b.br().y) - std::max(a.y, b.y);
    const double whole = std::max(a.br().y, b.br().y) - std::min(a.y, b.y);
    return static_cast<float>(share(common, whole + std::numeric_limits<double>::epsilon()) * BoxIoU(a, b));
}

double BoxCoverRatio(const cv::Rect2d& a, const cv::Rect2d& b) {
    return share(commonArea(a, b), a.area());
}

double BoxMaxCoverRatio(const cv::Rect2d& a, const cv::Rect2d& b) {
    return std::max(BoxCoverRatio(a, b), BoxCoverRatio(b, a));
}

double BoxAreaRatio(const cv::Rect2d& a, const cv::Rect2d& b) {
    const double ratio = a.area() / b.area();
    return std::isnan(ratio) ? std::numeric_limits<double>::infinity() : std::max(ratio, 1 / ratio);
}

double BoxCenterDistance(const cv::Rect2d& a, const cv::Rect2d& b) {
    return cv::norm(centreOf(a) - centreOf(b));
}

double BoxRelativeDistance(const cv::Rect2d& a, const cv::Rect2d& b) {
    const cv::Rect2d enclosing = a | b;
    const double diagonal = std::hypot(enclosing.width, enclosing.height);
    return diagonal > 0 ? BoxCenterDistance(a, b) / diagonal : 1;
}

bool IsTargetCrowded(const cv::Rect2d& target, std::span<const cv::Rect2d> boxes) {
    std::size_t nearest = 0;
    double greatest = -1;
    for (std::size_t index = 0; index < boxes.size(); ++index) {
        const double giou = BoxGIoU(boxes[index], target);
        if (giou > 0 && isCrowded(boxes, index)) return true;
        if (giou > greatest) {
            greatest = giou;
            nearest = index;
        }
    }
    return greatest > -1 && isCrowded(boxes, nearest);
}

bool IsBoxOccluded(std::span<const cv::Rect2d> boxes, std::size_t index) {
    return holdsWithAnother(boxes, index, [](const cv::Rect2d& box, const cv::Rect2d& other) {
        return BoxGIoU(box, other) > kOccludingGIoU || BoxCoverRatio(box, other) > kOccludingCover;
    });
}

}  // namespace util

double BoxRuler::GIoUDistance(cv::Rect2d a, cv::Rect2d b) const {
    const double apart = centreOf(a).x - centreOf(b).x;
    if (wraps_ && std::abs(apart) > width_ / 2) {
        cv::Rect2d& left = apart > 0 ? b : a;
        left.x += width_;
    }
    return 1 - util::BoxGIoU(a, b);
}

double BoxRuler::ShapeDIoUDistance(const cv::Rect2d& a, const cv::Rect2d& b) {
    const double ratio = util::BoxAreaRatio(a, b);
    const double likeness = ratio > 0 ? std::sqrt(1 / ratio) : 0;
    const cv::Point2d apart = centreOf(a) - centreOf(b);
    const cv::Rect2d enclosing = a | b;
    const double diagonalSquared = enclosing.width * enclosing.width + enclosing.height * enclosing.height;
    return 1 - (util::BoxIoU(a, b) * likeness - apart.dot(apart) / (diagonalSquared + 0.01));
}

}  // namespace vexa
