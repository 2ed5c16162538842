/*
 * Writes an 8-bit interleaved image into a network's input as normalized float planes, cropped or
 * padded at the right and bottom, never scaled.
 */
#include "vision/tensors/image_process.h"

#include <algorithm>

#include <opencv2/core.hpp>

#include "vision/tensors/feature_map.h"

namespace vexa {

bool ImageProcess::convert(const cv::Mat& image, const Tensor& input) const {
    const DenseFeatureMap<float> map(input.data<float>(), input.shape);
    if (image.type() != CV_8UC(std::ssize(sourceFormat)) || map.GetChannel() != std::ssize(destFormat))
        return false;

    const cv::Size size(map.GetWidth(), map.GetHeight());
    const cv::Rect shared = cv::Rect({}, size) & cv::Rect({}, image.size());
    cv::Mat fitted;
    cv::copyMakeBorder(image(shared), fitted, 0, size.height - shared.height, 0, size.width - shared.width,
                       cv::BORDER_REPLICATE | cv::BORDER_ISOLATED);
    std::vector<cv::Mat> channels;
    cv::split(fitted, channels);
    if (channels.size() == 3) channels.emplace_back(size, CV_8U, 255);  // Without alpha it is opaque.

    for (std::size_t c = 0; c < destFormat.size(); ++c) {
        // A channel missing from the source gives `npos`, which is cut down to the last plane: for
        // an A absent from RGB, the opaque one at 3.
        const std::size_t source = std::min(sourceFormat.find(destFormat[c]), channels.size() - 1);
        cv::Mat plane(size, CV_32F, input.data<float>() + c * size.area());
        // Computes (value - mean) * normal: 255 with mean 127.5 and normal 1/127.5 gives 1.
        channels[source].convertTo(plane, CV_32F, normal[c], -mean[c] * normal[c]);
    }
    return true;
}

}  // namespace vexa
