#pragma once

#include <cstdint>
#include <memory>
#include <random>
#include <span>
#include <string>

#include <opencv2/core/mat.hpp>

namespace vexa {
class Segmentor;
}

namespace zurn::bokeh_blur {

/// One colour among the samples of a picture.
struct ColorCluster {
    [[nodiscard]] double brightness() const { return (bgr[0] + bgr[1] + bgr[2]) / 3; }

    cv::Scalar bgr;
    std::int32_t count = 0;
    float share = 0;  ///< Of all samples.
};

/// After a failure all but the status and the message is zero.
struct [[nodiscard]] ColorPickResult {
    static constexpr std::int32_t kNoPixels = 4;
    static constexpr std::int32_t kUnfitInput = 6;
    static constexpr std::int32_t kSegmentationFailed = 7;

    std::int32_t status = 0;
    cv::Scalar key_rgb;
    cv::Scalar key_bgr;
    std::int64_t pixel_count = 0;  ///< From how many pixels the samples were drawn.
    float share = 0;               ///< Of the samples that have about this colour.
    std::int64_t group_count = 0;  ///< How many different colours were found.
    std::string message;
};

/// Finds the colour that covers most of the background of a BGR or BGRA frame. It draws samples, so two picks
/// may differ a little. One thread at a time.
class AutoColorPicker {
public:
    /// 0, or kUnfitInput for null.
    [[nodiscard]] int SetSegmentor(std::shared_ptr<vexa::Segmentor> segmentor);

    /// Leaves out the people that the segmentor finds.
    ColorPickResult PickColor(const cv::Mat& frame);
    /// Leaves out where the mask, of any size and of one or three channels of bytes, is above 127.
    ColorPickResult PickColorWithMask(const cv::Mat& frame, const cv::Mat& mask);
    ColorPickResult PickColorWithoutMask(const cv::Mat& frame);
    /// Bytes of the frame's size, 255 for a person. Returns 0, kUnfitInput or kSegmentationFailed.
    [[nodiscard]] int GetPersonMask(const cv::Mat& frame, cv::Mat& mask);

private:
    /// `drawnFrom` is what the result tells as its `pixel_count`.
    ColorPickResult pickAmong(std::span<const cv::Vec3b> pixels, std::size_t drawnFrom);

    std::shared_ptr<vexa::Segmentor> segmentor_;
    std::mt19937 random_{std::random_device()()};
};

}  // namespace zurn::bokeh_blur
