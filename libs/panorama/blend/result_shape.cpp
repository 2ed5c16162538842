#include "panorama/blend/result_shape.h"

#include <opencv2/core.hpp>

namespace qorm::elasticflow {
namespace {

/// A rectangle in a mask, by its first and last columns and rows.
class Window {
public:
    explicit Window(const cv::Mat& mask) : mask_(mask), right_(mask.cols - 1), bottom_(mask.rows - 1) {}

    /// Moves the sides inwards until all are whole. False if nothing is left.
    [[nodiscard]] bool shrink(cv::Size step) {
        while (left_ < right_ && top_ < bottom_) {
            const cv::Rect before = rect();
            if (!isWholeColumn(left_)) left_ += step.width;
            if (!isWholeColumn(right_)) right_ -= step.width;
            if (left_ > right_) break;
            if (!isWholeRow(top_)) top_ += step.height;
            if (!isWholeRow(bottom_)) bottom_ -= step.height;
            if (rect() == before) return true;
        }
        return false;
    }

    /// Moves the sides outwards in turn. A side that has met a gap stays.
    void grow(int step) {
        bool left = true, right = true, top = true, bottom = true;
        while (left || right || top || bottom) {
            left = left && isWholeColumn(left_ - step);
            if (left) left_ -= step;
            right = right && isWholeColumn(right_ + step);
            if (right) right_ += step;
            top = top && isWholeRow(top_ - step);
            if (top) top_ -= step;
            bottom = bottom && isWholeRow(bottom_ + step);
            if (bottom) bottom_ += step;
        }
    }

    [[nodiscard]] cv::Rect rect() const { return {left_, top_, right_ - left_ + 1, bottom_ - top_ + 1}; }

private:
    [[nodiscard]] bool isWhole(cv::Rect line) const {
        return (line & cv::Rect({}, mask_.size())) == line && cv::countNonZero(mask_(line)) == line.area();
    }
    [[nodiscard]] bool isWholeColumn(int x) const { return isWhole({x, top_, 1, rect().height}); }
    [[nodiscard]] bool isWholeRow(int y) const { return isWhole({left_, y, rect().width, 1}); }

    const cv::Mat& mask_;
    int left_ = 0;
    int top_ = 0;
    int right_;
    int bottom_;
};

/// The steps keep the mask's proportions.
cv::Size shrinkStep(cv::Size mask, int step, bool narrow) {
    if (narrow) return {step / 5 + 1, step};
    if (mask.width > mask.height) return {mask.width * step / mask.height, step};
    return {step, mask.height * step / mask.width};
}

void clearFrom(int row, cv::Mat& pano, cv::Mat& mask) {
    pano.rowRange(row, pano.rows).setTo(0);
    mask.rowRange(row, mask.rows).setTo(0);
}

}  // namespace

cv::Rect GetInnerRectRefine(const cv::Mat& mask, int step, bool narrow) {
    Window window(mask);
    if (mask.empty() || !window.shrink(shrinkStep(mask.size(), step, narrow))) return {};
    window.grow(step);
    const cv::Rect rect = window.rect();
    return {rect.x, rect.y, rect.width / 16 * 16, rect.height / 2 * 2};
}

// The arithmetic is in single precision on purpose: in double precision the band can begin a row earlier.
Status ClearBottomBand(cv::Mat& pano, cv::Mat& mask, float& ratio, const StitchSettings& settings) {
    const auto height = static_cast<float>(pano.rows);
    if (ratio > 1 / height) {
        clearFrom(static_cast<int>(height - ratio * height), pano, mask);
        return success();
    }
    int lowestWhole = pano.rows - 1;
    while (2 * lowestWhole > pano.rows && cv::countNonZero(mask.row(lowestWhole)) < mask.cols)
        --lowestWhole;
    if (2 * lowestWhole <= pano.rows) {
        return settings.require_valid_bottom_
                   ? Status(Status::kUnknown, "The valid area in result is too small")
                   : success();
    }

    // A thin band grows halfway to a tenth of the height.
    constexpr float kUsualRatio = 0.1f;
    auto first = static_cast<float>(lowestWhole + 1);
    ratio = (height - first) / height;
    if (ratio < kUsualRatio) {
        first = std::trunc(first - (kUsualRatio - ratio) * 0.5f * height);
        ratio = (height - first) / height;
    }
    if (settings.clear_bottom_band_) clearFrom(static_cast<int>(first), pano, mask);
    return success();
}

}  // namespace qorm::elasticflow
