#pragma once

#include <algorithm>
#include <cstddef>

#include <opencv2/core/hal/intrin.hpp>
#include <opencv2/core/mat.hpp>

namespace qorm::flow {

/// Like std::clamp, but gives `low` for what is not a number, so that no motion leads outside an image.
inline float within(float value, float low, float high) {
    return std::max(low, std::min(value, high));
}

/// Reads a plane between its pixels: at a place that isn't negative, and at whole steps from there.
class BilinearReader {
public:
    BilinearReader(const cv::Mat1f& plane, cv::Point2f place)
        : pixel_(static_cast<int>(place.x), static_cast<int>(place.y)),
          right_(place.x - static_cast<float>(pixel_.x)),
          down_(place.y - static_cast<float>(pixel_.y)),
          origin_(plane[pixel_.y] + pixel_.x),
          step_(static_cast<std::ptrdiff_t>(plane.step[0] / sizeof(float))) {}

    /// The pixel at the top left of the place.
    [[nodiscard]] cv::Point pixel() const { return pixel_; }

    [[nodiscard]] float at(int column, int row) const {
        const float* above = origin_ + row * step_ + column;
        const float* below = above + step_;
        return mix(mix(above[0], above[1], right_), mix(below[0], below[1], right_), down_);
    }

    /// Calls `use(row, left, right)` with the first four and the next four values of each of so many rows.
    template <class Use>
    void forEightColumns(int rows, Use use) const {
        const cv::v_float32x4 right = cv::v_setall_f32(right_), down = cv::v_setall_f32(down_);
        const auto across = [&](const float* values) {
            return mix(cv::v_load(values), cv::v_load(values + 1), right);
        };
        const float* line = origin_;
        cv::v_float32x4 aboveLeft = across(line), aboveRight = across(line + 4);
        for (int row = 0; row < rows; ++row) {
            line += step_;
            const cv::v_float32x4 belowLeft = across(line), belowRight = across(line + 4);
            use(row, mix(aboveLeft, belowLeft, down), mix(aboveRight, belowRight, down));
            aboveLeft = belowLeft;
            aboveRight = belowRight;
        }
    }

private:
    template <class Value>
    static Value mix(Value from, Value to, Value share) {
        return from + (to - from) * share;
    }

    cv::Point pixel_;
    float right_;
    float down_;
    const float* origin_;
    std::ptrdiff_t step_;
};

}  // namespace qorm::flow
