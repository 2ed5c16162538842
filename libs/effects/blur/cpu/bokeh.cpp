/*
 * Turns a frame's matte, and in the depth mode its depth, into a map, and then blurs the picture
 * by that map. Except in the PersonLarge mode, the blur runs on a small copy, which is stretched
 * back and covered with the sharp original where the weights are low. Weights have to be made
 * before the kernel runs, and remapping needs both the weights and the blurred picture. The
 * matrices kept between calls also hold the returned pixels.
 */
#include "effects/blur/cpu/bokeh.h"

#include <algorithm>

#include <opencv2/imgproc.hpp>

#include "effects/blur/cpu/blur_tools.h"
#include "effects/blur/cpu/composite.h"
#include "effects/blur/cpu/step_times.h"
#include "effects/blur/i420.h"
#include "foundation/log_repeats.h"
#include "vision/common/log.h"
#include "vision/tensors/util_functions.h"

namespace vexa::bokeh {
namespace {

constexpr int kSmallLongSide = 480;
constexpr int kSmallShortSide = 272;

/// Half sharp a little within the outline, so that no sharp rim of the room stays around the person.
constexpr SoftEdge kEdgeOfSharpPerson{.backgroundUpTo = 0, .personFrom = 1, .halfAt = 0.7f, .steepness = 10};
/// Only what lies at about the person's distance keeps the frame's full sharpness.
constexpr SoftEdge kEdgeOfFocus{.backgroundUpTo = 0.55f, .personFrom = 1, .halfAt = 0.8f, .steepness = 20};

/// Smoothing leaves an area of ones a rounding error above or below 1.
void restoreOnes(cv::Mat& weights) {
    // An exact 1 becomes a matte of exactly 0 in remap(), which kEdgeOfSharpPerson takes for pure
    // background. A weight just below 1 would count as outline there and be blended instead of
    // copied.
    float* const first = weights.ptr<float>();
    std::transform(first, first + weights.total(), first,
                   [](float weight) { return weight > 0.999999f ? 1.0f : weight; });
}

}  // namespace

// Call it once for each frame and in their order: in the depth mode depthMaps_ counts the calls
// and keeps earlier maps.
cv::Mat Bokeh::BokehProcess(const cv::Mat& matte, const cv::Mat& depth, Certain certain) {
    Stopwatch watch;
    cv::Mat map = config_.blur_mode == BlurMode::Depth ? depthMaps_.GetCocKeyDepth(matte, depth, certain)
                                                       : GetCocCuda(matte, config_.blur_mode, certain);
    static StepTimes<1> times;
    const double time = watch.lap();
    const auto [average] = times.add({time}).average;
    LOG_RARELY(LOG_V()) << qelog::StringPrintf("Bokeh: GetCoc: %.2f, -->[AVG]: GetCoc: %.2f\n", time,
                                               average);
    return map;
}

cv::Mat Bokeh::BokehProcess(const cv::Mat& image, const cv::Mat& map, int radius) {
    Stopwatch watch;
    const cv::Size size = workSize(pictureSize(image));
    const bool small = config_.blur_mode != BlurMode::PersonLarge;
    if (small) resizePicture(image, size, small_);
    const cv::Mat& working = small ? small_ : image;
    makeWeights(map, size);
    const double weighing = watch.lap();
    runKernel(working, radius);
    const double blurring = watch.lap();
    if (small) remap(image);
    const double remapping = watch.lap();

    static StepTimes<3> times;
    const auto average = times.add({weighing, blurring, remapping}).average;
    VEXA_LOG(LOG_V, kTimingVerbosity,
             "Bokeh: GetCoc: %.2f, Blur: %.2f, Remap: %.2f-->[AVG]: GetCoc: %.2f, Blur: %.2f, Remap: %.2f\n",
             weighing, blurring, remapping, average[0], average[1], average[2]);
    return small ? remapped_ : blurred_;
}

cv::Size Bokeh::workSize(cv::Size picture) {
    if (config_.blur_mode == BlurMode::PersonLarge) return picture;
    // A square picture counts as upright: 720 x 720 becomes 272 x 480. Later pictures of another
    // shape are stretched to the size chosen first.
    if (smallSize_.empty()) {
        smallSize_ = picture.width > picture.height ? cv::Size(kSmallLongSide, kSmallShortSide)
                                                    : cv::Size(kSmallShortSide, kSmallLongSide);
    }
    return smallSize_;
}

cv::Size Bokeh::pictureSize(const cv::Mat& image) const {
    return config_.image_format == ImageFormat::I420 ? qorm::pictureSizeOfI420(image) : image.size();
}

void Bokeh::resizePicture(const cv::Mat& image, cv::Size size, cv::Mat& resized) const {
    if (config_.image_format == ImageFormat::I420) {
        // An I420 image has half as many rows again for its chroma, so 480 x 272 takes 408 rows.
        util::ResizeI420(image, resized, size.width, size.height * 3 / 2);
    } else {
        cv::resize(image, resized, size);
    }
}

void Bokeh::makeWeights(const cv::Mat& map, cv::Size size) {
    cv::resize(map, weights_, size);
    if (config_.blur_mode != BlurMode::Depth) {
        const double personAbove = config_.blur_mode == BlurMode::PersonSmall ? 0.45 : 0.2;
        // The person modes' maps are high on the person and are turned round here, while depth
        // maps are already 0 there. A matte of 0.3 gives weight 0 in PersonLarge, but 1 in
        // PersonSmall.
        cv::threshold(weights_, weights_, personAbove, 1, cv::THRESH_BINARY_INV);
    }
    const int side = config_.blur_mode == BlurMode::PersonLarge ? 15 : 11;
    // With sigma 0 OpenCV derives it from the side: 2.0 for 11 and 2.6 for 15.
    cv::GaussianBlur(weights_, weights_, {side, side}, 0);
    restoreOnes(weights_);
}

void Bokeh::runKernel(const cv::Mat& image, int radius) {
    // Releasing drops only this reference. The caller's matrix keeps the pixels alive, and the
    // kernel allocates new ones instead of writing over its own input.
    if (image.data == blurred_.data) blurred_.release();  // The caller blurs a result once more.
    if (config_.image_format == ImageFormat::I420) {
        BlurTools::BlurProcessOpt2YUV420(image, weights_, radius, config_.weighting, blurred_);
    } else if (config_.kernel == Kernel::Direct) {
        BlurTools::BlurProcessDirectBGR(image, weights_, radius, blurred_);
    } else {
        BlurTools::BlurProcessOpt2BGR(image, weights_, radius, config_.weighting, blurred_);
    }
}

void Bokeh::remap(const cv::Mat& image) {
    // Without this, resizing the blurred picture would overwrite the sharp one before composite()
    // reads it.
    if (image.data == remapped_.data) remapped_.release();
    resizePicture(blurred_, pictureSize(image), remapped_);
    // The result may be the background itself, as each pixel is blended only from its own place. A
    // weight of 0.3 gives a matte of 0.7, where the person modes mix both layers half and half;
    // the depth mode does so at a weight of 0.2.
    composite({.person = image, .background = remapped_, .result = remapped_, .format = config_.image_format},
              unguided(1 - weights_),
              config_.blur_mode == BlurMode::Depth ? kEdgeOfFocus : kEdgeOfSharpPerson);
}

}  // namespace vexa::bokeh
