/*
 * Finds a picture from its wanted pixel differences directly, without iterating. The planes are
 * padded to a size that suits the transform and folded into one right-hand side; each channel is
 * then transformed, divided by the operator's eigenvalues and transformed back. The right-hand
 * side and the eigenvalues must share the data weight and the edge rule, or the division no longer
 * inverts the equation.
 */
#include "panorama/blend/mlp_blender.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include <opencv2/core.hpp>

#include "image/failure.h"

namespace qorm::elasticflow::BlenderUtils {
namespace {

/// How much the intensity counts against the differences.
constexpr double kDataWeight = 1e-4;

/// The cosine transform needs even sides, and is fastest on some of them.
cv::Size transformSize(cv::Size size) {
    // A width of 1001 becomes 2 * 512 = 1024, while a height of 501 only becomes 502.
    return {2 * cv::getOptimalDFTSize((size.width + 1) / 2), size.height + size.height % 2};
}

cv::Mat padded(const cv::Mat& plane, cv::Size size, const cv::Scalar& filling) {
    cv::Mat result(size, plane.type(), filling);
    plane.copyTo(result(cv::Rect({}, plane.size())));
    return result;
}

/// The weighted intensity less the divergence of the differences. Nothing flows over the picture's edges.
cv::Mat MLPRightHandSide(const std::vector<cv::Mat>& components) {
    cv::Mat side = components[kIntensity] * kDataWeight;
    // Each step between two neighbours is given twice, so the two are averaged. What one pixel
    // loses the other gains: a step of 4 adds -4 and +4, so the flows sum to zero and the mean
    // intensity stays.
    const auto addFlow = [&](Component forward, Component backward, cv::Point direction) {
        const cv::Rect from({}, side.size() - cv::Size(direction));
        const cv::Rect to = from + direction;
        const cv::Mat difference = (components[forward](from) + components[backward](to)) * 0.5;
        side(from) -= difference;
        side(to) += difference;
    };
    addFlow(kForwardX, kBackwardX, {1, 0});
    addFlow(kForwardY, kBackwardY, {0, 1});
    return side;
}

/// The eigenvalues of the equation's operator, the data weight less the Laplacian, under the cosine
/// transform.
cv::Mat MLPDenominator(cv::Size size) {
    const auto along = [](int index, int length) {
        return 2 - 2 * std::cos(std::numbers::pi * index / length);
    };
    cv::Mat1f table(size);
    for (int y = 0; y < size.height; ++y) {
        // At index (0, 0) both cosine terms vanish, and the data weight alone keeps the divisor
        // above zero.
        const double ofRow = kDataWeight + along(y, size.height);
        for (int x = 0; x < size.width; ++x)
            table(y, x) = static_cast<float>(ofRow + along(x, size.width));
    }
    return table;
}

}  // namespace

Status MLPBlender(const std::vector<cv::Mat>& mlp_in, cv::Mat& out) {
    if (mlp_in.size() != kComponentCount) return invalidParam("mlp_in.size() != 5");
    const cv::Mat& intensity = mlp_in[kIntensity];
    if (intensity.channels() > 3) return invalidParam("0 == input_cns || 4 == input_cns");
    const auto fits = [&](const cv::Mat& plane) {
        return !plane.empty() && plane.size() == intensity.size() &&
               plane.type() == CV_32FC(intensity.channels());
    };
    if (!std::ranges::all_of(mlp_in, fits)) return invalidParam("mlp_in is not floats of one size");

    const cv::Size size = transformSize(intensity.size());
    // The intensity is padded with its mean, since a black strip would pull down the edge beside
    // it.
    std::vector<cv::Mat> components{padded(intensity, size, cv::mean(intensity))}, channels;
    for (int component = kForwardX; component < kComponentCount; ++component)
        components.push_back(padded(mlp_in[component], size, {}));
    cv::split(MLPRightHandSide(components), channels);

    const cv::Mat denominator = MLPDenominator(size);
    for (cv::Mat& channel : channels) {
        cv::Mat spectrum;
        cv::dct(channel, spectrum);
        cv::idct(spectrum / denominator, channel);
    }
    cv::Mat solution;
    cv::merge(channels, solution);
    double lowest = 0;
    cv::minMaxLoc(solution.reshape(1), &lowest);
    // A lowest value of -3 adds 3 to all channels alike; a lowest value of 2 changes nothing.
    out = solution(cv::Rect({}, intensity.size())) - cv::Scalar::all(std::min(lowest, 0.0));
    return success();
}

}  // namespace qorm::elasticflow::BlenderUtils
