#include <algorithm>
#include <cmath>

#include <opencv2/core.hpp>

#include "panorama/blend/blend_tools.h"

namespace qorm::elasticflow::BlendTools {
namespace {

/// The brightest channel of a pixel that is too dark to compare.
constexpr int kDark = 16;
/// From here on, a pixel may have been brighter than a byte can say.
constexpr int kNearlyWhite = 235;
/// Tiles that differ by more don't show the same thing: one of them may be covered.
constexpr double kLargestRatio = 2;

/// How two tiles compare where a seam joins them.
struct Comparison {
    double ratio = 1;  ///< How many times brighter the first one is.
    int samples = 0;   ///< On so many pixels that rests.
};

/// The ratio is a median, so that somebody who moved between the two pictures hardly counts.
Comparison compare(const WarpedTiles& tiles, int first, int second) {
    constexpr int kDistance = 4;
    const auto brightness = [&](int tile, cv::Point place) {
        const cv::Point inTile = place - tiles.corners_[tile];
        if (tiles.warped_masks_[tile].at<uchar>(inTile) == 0) return 0;
        const auto& pixel = tiles.warped_imgs_[tile].at<cv::Vec3b>(inTile);
        const int brightest = std::max({pixel[0], pixel[1], pixel[2]});
        return brightest > kDark && brightest < kNearlyWhite ? pixel[0] + pixel[1] + pixel[2] : 0;
    };
    const cv::Rect common = tiles.rect(first) & tiles.rect(second);
    std::vector<double> ratios;
    for (int y = common.y; y < common.br().y; y += kDistance) {
        for (int x = common.x; x < common.br().x; x += kDistance) {
            const double a = brightness(first, {x, y});
            const double b = a > 0 ? brightness(second, {x, y}) : 0;
            if (b > 0) ratios.push_back(a / b);
        }
    }
    if (ratios.empty()) return {};
    const auto middle = ratios.begin() + std::ssize(ratios) / 2;
    std::ranges::nth_element(ratios, middle);
    if (std::max(*middle, 1 / *middle) > kLargestRatio) return {};
    return {.ratio = *middle, .samples = static_cast<int>(ratios.size())};
}

/// Each level times a factor, but white stays white.
cv::Mat1b scaledLevels(double factor) {
    cv::Mat1b levels(1, 256);
    for (int level = 0; level < 256; ++level) {
        const double whiteness = std::max(0.0, (level - kNearlyWhite) / (255.0 - kNearlyWhite));
        levels(level) = cv::saturate_cast<uchar>(level * (factor + (1 - factor) * whiteness));
    }
    return levels;
}

}  // namespace

void EvenExposures(WarpedTiles& tiles) {
    if (tiles.warped_imgs_.front().type() != CV_8UC3) return;
    // The least squares for the logarithms of the factors.
    cv::Mat1d equations = cv::Mat1d::zeros(tiles.count(), tiles.count());
    cv::Mat1d differences = cv::Mat1d::zeros(tiles.count(), 1), factors;
    for (int i = 0; i < tiles.count(); ++i) {
        for (int j = i + 1; j < tiles.count(); ++j) {
            const auto [ratio, samples] = compare(tiles, i, j);
            equations(i, i) += samples;
            equations(j, j) += samples;
            equations(i, j) = equations(j, i) = -samples;
            differences(i) -= samples * std::log(ratio);
            differences(j) += samples * std::log(ratio);
        }
    }
    cv::solve(equations, differences, factors, cv::DECOMP_SVD);
    cv::exp(factors, factors);
    for (int i = 0; i < tiles.count(); ++i)
        cv::LUT(tiles.warped_imgs_[i], scaledLevels(factors(i)), tiles.warped_imgs_[i]);
}

}  // namespace qorm::elasticflow::BlendTools
