/*
 * Measures how far colours lie apart, by chroma for keying and in Lab for how they look.
 * Chroma::of and chromaDistances use the same weights, so single colours and whole images agree.
 */
#include "effects/chroma_key/key_color.h"

#include <opencv2/imgproc.hpp>

namespace qorm::bokeh_blur {
namespace {

cv::Vec3d labOf(const cv::Scalar& rgb) {
    cv::Mat3b lab;
    cv::cvtColor(cv::Mat(1, 1, CV_8UC3, rgb), lab, cv::COLOR_RGB2Lab);
    return lab(0, 0);
}

float weigh(const ChromaCoefficients& weights, const cv::Vec3f& rgb) {
    return weights[0] * rgb[0] + weights[1] * rgb[1] + weights[2] * rgb[2] + weights[3];
}

}  // namespace

Chroma Chroma::of(const cv::Scalar& rgb) {
    const cv::Vec3f scaled = cv::Vec3d(rgb[0], rgb[1], rgb[2]) / 255;
    return {weigh(kUCoefficients, scaled), weigh(kVCoefficients, scaled)};
}

bool canBeScreen(const cv::Scalar& rgb) {
    const Chroma chroma = Chroma::of(rgb);
    const Chroma grey = Chroma::of({});
    return chroma.v < grey.v && chroma.distanceTo(grey) > kWithinOneScreen;
}

cv::Mat chromaDistances(const cv::Mat& rgb, Chroma key) {
    const auto difference = [&rgb](const ChromaCoefficients& weights, float ofKey) {
        cv::Mat plane;
        // Taking the key off the offset yields the difference in one step.
        cv::transform(rgb, plane, cv::Matx14f(weights[0], weights[1], weights[2], weights[3] - ofKey));
        return plane;
    };
    cv::Mat distances;
    cv::magnitude(difference(kUCoefficients, key.u), difference(kVCoefficients, key.v), distances);
    return distances;
}

float labDistance(const cv::Scalar& rgb, const cv::Scalar& otherRgb) {
    constexpr double kWeightOfLightness = 0.2;
    const cv::Vec3d difference = labOf(rgb) - labOf(otherRgb);
    // The weight applies to the square: 10 in lightness alone counts as 4.5.
    return static_cast<float>(std::sqrt(difference.mul(difference).dot({kWeightOfLightness, 1, 1})));
}

}  // namespace qorm::bokeh_blur
