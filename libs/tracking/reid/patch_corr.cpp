#include "tracking/reid/patch_corr.h"

#include <opencv2/imgproc.hpp>

#include "tracking/engines/pictures.h"
#include "tracking/geometry/boxes.h"
#include "tracking/single/kernels/resampling.h"

namespace vexa {
namespace {

const cv::Size kPatch(128, 128);
/// A patch shows so much more than its box.
constexpr double kContext = 1.2;

cv::Rect windowAround(const cv::Rect2d& box) {
    // The centre and the size are those of the pixels' centres.
    const cv::Point2d centre = centreOf(box) - cv::Point2d(0.5, 0.5);
    const cv::Rect2d window = boxAround(centre, {kContext * (box.width - 1), kContext * (box.height - 1)});
    return {cv::Point(window.tl()), cv::Point(window.br())};
}

}  // namespace

PatchCorr::PatchCorr() : matcher_(kPatch) {}

float PatchCorr::GetCorr() {
    if (template_.spectrum.empty() || candidate_.spectrum.empty()) return 0;
    return matcher_.Score(template_, candidate_);
}

/// Empty if there is nothing to compare.
CorrelationSample PatchCorr::sampleOf(const cv::Mat& image, const cv::Rect2d& box) {
    const cv::Rect window = windowAround(box);
    if (util::checkColourImage(image) != 0 || clippedTo(window, image.size()).empty()) return {};
    cv::Mat patch(kPatch, CV_8UC3);
    CropResize(image, window, patch);
    cv::cvtColor(patch, patch, cv::COLOR_BGR2GRAY);
    cv::Scalar mean;
    cv::Scalar deviation;
    cv::meanStdDev(patch, mean, deviation);
    if (deviation[0] == 0) return {};
    CorrelationSample sample;
    patch.convertTo(sample.grey, CV_32F, 1 / deviation[0], -mean[0] / deviation[0]);
    matcher_.ComputeSpectra(sample);
    return sample;
}

}  // namespace vexa
