/*
 * Converts between an image, the input of a pose model and its heat maps. One window, a centre
 * with a scale, links both directions: cropping computes it from the person's box, and decoding
 * uses it again with the inverse transform. Decoding takes the highest cell of each map, refines
 * it by a fraction of a cell, maps it into the image and clips it there.
 */
#include "tracking/pose/pose_geometry.h"

#include <array>
#include <cmath>
#include <numbers>

#include <opencv2/imgproc.hpp>

namespace vexa {
namespace {

// Divided out when the window is made and multiplied back in `GetPoseAffineTransform`, so both
// must use the same value.
constexpr float kScaleUnit = 200;
constexpr float kMargin = 1.25f;

/// Three corners of a square, of which `a` and `b` are the first two.
std::array<cv::Point2f, 3> corners(cv::Point2f a, cv::Point2f b) {
    // The third corner is `b` plus the edge from `b` to `a` turned by a right angle. For a = (96,
    // 128) and b = (96, 32) it is (0, 32). Both sides of the transform use the same turn, so
    // nothing is mirrored.
    return {a, b, cv::Point2f(b.x - (a.y - b.y), b.y + (a.x - b.x))};
}

HeatmapMaximum maximumOf(const cv::Mat& heatmap) {
    HeatmapMaximum maximum;
    for (int y = 0; y < heatmap.rows; ++y) {
        const float* row = heatmap.ptr<float>(y);
        for (int x = 0; x < heatmap.cols; ++x) {
            // The strict comparison keeps the first of equal values. A map with nothing above -1
            // leaves the initial value and location.
            if (row[x] > maximum.value) maximum = {row[x], row[x] >= 0 ? cv::Point(x, y) : cv::Point()};
        }
    }
    return maximum;
}

/// The peak, moved by a quarter of a cell towards its higher neighbours.
cv::Point2f refined(const cv::Mat& heatmap, cv::Point peak) {
    // Near the border on either axis the peak stays whole on both. This includes column 1 and row
    // 1, although they have neighbours on both sides.
    if (peak.x <= 1 || peak.x >= heatmap.cols - 1 || peak.y <= 1 || peak.y >= heatmap.rows - 1) return peak;
    const auto shiftAlong = [&](cv::Point step) {
        const float slope = heatmap.at<float>(peak + step) - heatmap.at<float>(peak - step);
        if (slope == 0) return 0.f;
        return slope > 0 ? 0.25f : -0.25f;
    };
    return cv::Point2f(peak) + cv::Point2f(shiftAlong({1, 0}), shiftAlong({0, 1}));
}

/// Whether the coordinate had to be moved into the image.
bool clip(float& coordinate, int extent) {
    if (coordinate >= 0 && coordinate < static_cast<float>(extent)) return false;
    // With an extent of 100, 99.5 stays and 100 becomes 99.
    coordinate = coordinate < 0 ? 0 : static_cast<float>(extent - 1);
    return true;
}

}  // namespace

PersonCrop CropPersonForPose(const cv::Mat& image, const cv::Rect2d& box, cv::Size input) {
    const float aspect = static_cast<float>(input.width) / static_cast<float>(input.height);
    cv::Point2d size(box.width, box.height);
    // Only the side that is too short grows, so the box is never cut. For an input of 192 by 256
    // the aspect is 0.75: a box of 100 by 100 becomes 100 by 133.3, and one of 50 by 100 becomes
    // 75 by 100.
    if (size.x > aspect * size.y)
        size.y = size.x / aspect;
    else
        size.x = aspect * size.y;

    PersonCrop crop{.window = {.centre = box.tl() + cv::Point2d(box.width, box.height) * 0.5,
                               .scale = cv::Point2f(size / kScaleUnit) * kMargin}};
    // `warpAffine` inverts the matrix itself, so it gets the one from image to input.
    cv::warpAffine(image, crop.picture, GetPoseAffineTransform(crop.window, input), input);
    return crop;
}

cv::Matx23d GetPoseAffineTransform(const PoseWindow& window, cv::Size output,
                                   const PoseTransformOptions& options) {
    const float angle = options.rotation * std::numbers::pi_v<float> / 180;
    const cv::Point2f size = window.scale * kScaleUnit;
    const cv::Point2f centre =
        window.centre + cv::Point2f(size.x * options.shift.x, size.y * options.shift.y);
    // The second point lies half a window width above the centre, turned by the rotation. The
    // window's height affects only the shift.
    const auto inImage =
        corners(centre, centre + cv::Point2f(std::sin(angle), -std::cos(angle)) * (size.x / 2));

    const cv::Point2f middle = cv::Point2f(cv::Point(output)) / 2;
    // Half the output's width, matching the half window width above. A window 93.75 wide on an
    // output 192 wide is thus enlarged 2.048 times.
    const auto inOutput = corners(middle, {middle.x, middle.y - middle.x});
    // Swapping the point sets gives the inverse directly.
    return options.inverse ? cv::getAffineTransform(inOutput.data(), inImage.data())
                           : cv::getAffineTransform(inImage.data(), inOutput.data());
}

std::vector<cv::Mat> FeatureMapToHeatmaps(const FeatureMap<float>& map) {
    std::vector<cv::Mat> heatmaps;
    for (int channel = 0; channel < map.GetChannel(); ++channel) {
        cv::Mat& heatmap = heatmaps.emplace_back(map.GetHeight(), map.GetWidth(), CV_32F);
        for (int y = 0; y < heatmap.rows; ++y) {
            float* row = heatmap.ptr<float>(y);
            for (int x = 0; x < heatmap.cols; ++x)
                row[x] = map.At(0, channel, y, x);
        }
    }
    return heatmaps;
}

std::vector<HeatmapMaximum> GetHeatmapMaxima(std::span<const cv::Mat> heatmaps) {
    std::vector<HeatmapMaximum> maxima(heatmaps.size());
    std::ranges::transform(heatmaps, maxima.begin(), maximumOf);
    return maxima;
}

void DecodePoseKeypoints(std::span<const cv::Mat> heatmaps, cv::Size image, const PoseWindow& window,
                         std::vector<cv::Point3f>& keypoints) {
    if (heatmaps.empty()) return;
    // Using the maps' own size takes cells straight to image pixels, without passing through the
    // input's resolution.
    const cv::Matx23f toImage = GetPoseAffineTransform(window, heatmaps.front().size(), {.inverse = true});
    const std::vector<HeatmapMaximum> maxima = GetHeatmapMaxima(heatmaps);
    for (std::size_t i = 0; i < heatmaps.size(); ++i) {
        const cv::Point2f peak = refined(heatmaps[i], maxima[i].location);
        cv::Vec2f place = toImage * cv::Vec3f(peak.x, peak.y, 1);
        // Both calls run before their results are combined; inside one `||` the second would be
        // skipped and could leave y outside the image.
        const bool beside = clip(place[0], image.width);
        const bool aboveOrBelow = clip(place[1], image.height);
        // A joint without a usable peak is still appended, so positions in the result follow the
        // order of the maps.
        keypoints.emplace_back(place[0], place[1],
                               beside || aboveOrBelow ? 0 : std::max(maxima[i].value, 0.f));
    }
}

}  // namespace vexa
