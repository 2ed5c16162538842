#pragma once

#include <span>

#include <opencv2/core/mat.hpp>

#include "vision/tensors/feature_map.h"

/// From images to tensors and back. A destination that has the right size and type is written in place.
namespace vexa {

enum class TensorLayout { Planar = 0, Interleaved = 1 };

/// Makes `out` an image of floats with all the map's channels. `layout` is how the map's data lies.
[[nodiscard]] int ConvertFeatureMap2Mat(const FeatureMap<float>& map, TensorLayout layout, cv::Mat& out);

namespace util {

/// Makes `out` a new image of floats with the map's first `channels`. Returns 0, or 109 for a map with fewer.
[[nodiscard]] int FeatureMap2Mat(const FeatureMap<float>& map, cv::Mat& out, int channels);
[[nodiscard]] int FeatureMap2Mat(const FeatureMap<half_float::half>& map, cv::Mat& out, int channels);

[[nodiscard]] inline std::size_t byteSizeOf(const cv::Mat& image) {
    return image.total() * image.elemSize();
}

/// Copies the image's `byteSizeOf` bytes, row after row.
void copyPixels(const cv::Mat& image, void* destination);

/// Channel i of a network's input is normal[i] * (scale * x - mean[i]).
struct InputForm {
    TensorLayout layout = TensorLayout::Planar;
    float scale = 1;
    std::span<const float> mean;
    std::span<const float> normal;
    bool swap = false;  ///< Whether x is channel 2 - i of the image rather than channel i.
};

/// Makes `dst` the floats of `src` at `size`; its header says three channels also when it holds planes.
/// Returns 0, 2 for an empty image, or 3 for one without three or four channels of bytes and for a form
/// without three means and normals.
[[nodiscard]] int PrepareInputTensor(const cv::Mat& src, cv::Size size, cv::Mat& dst, const InputForm& form);

/// Copies the channels of `src` into the memory of `dst`, one after another, from element `offset` on. An
/// empty `dst` is made like `src` if the offset is 0. What doesn't fit isn't copied at all.
void HWC2CHW(const cv::Mat& src, cv::Mat& dst, int offset);

/// Resizes an I420 image plane by plane. `rows` is 3/2 of the new height. Odd sizes are rounded down.
void ResizeI420(const cv::Mat& src, cv::Mat& dst, int width, int rows);

}  // namespace util
}  // namespace vexa
