/*
 * Judges whether something hides a target by comparing the colours in its box with those around it
 * and with those its middle had earlier. `Init` stores the middle's colours and a first score;
 * `Detect` scores later images in the same way and reports an occlusion when the score has risen
 * by more than 1. For this a region around the box is resampled, balanced and reduced to 256
 * colours. The stored colours adapt only after a change of size without a marked rise.
 */
#include "tracking/recovery/occlution_detect.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <numeric>

#include <opencv2/imgproc.hpp>

#include "tracking/engines/pictures.h"
#include "tracking/geometry/boxes.h"
#include "tracking/single/kernels/resampling.h"
#include "tracking/single/tracker_algorithm.h"

namespace vexa {
namespace {

constexpr float kOccludedRise = 1;
constexpr float kLearningRise = 0.5f;
constexpr float kLearningRate = 0.2f;
constexpr int kSteadySize = 2;
constexpr double kPatchArea = 150 * 150;
constexpr double kCoreMargin = 0.2;  ///< Of the target's mean side, for both margins together.
constexpr double kLeastCoreSide = 4;

constexpr int kGreyish = 15;  ///< The hue of a less saturated colour says nothing.
/// The last value of each bin. Red stands at both ends of the hues.
constexpr std::array kHueBins{8, 13, 23, 28, 40, 54, 70, 83, 95, 110, 128, 138, 145, 158, 165, 172};
constexpr std::array kLevelBins{38, 102, 192};

template <std::size_t count>
constexpr std::array<uchar, 256> binTable(const std::array<int, count>& lastValues) {
    std::array<uchar, 256> bins{};
    // A value goes to the first bin whose last value isn't below it: hue 8 goes to bin 0 and hue 9
    // to bin 1. Values above the last one get the index after it.
    for (int value = 0; value < 256; ++value)
        bins[value] = std::ranges::lower_bound(lastValues, value) - lastValues.begin();
    return bins;
}

/// Scales the planes to the same mean, so that the colour of the light doesn't count.
void BalanceGrayWorld(const cv::Mat& image, cv::Mat& balanced) {
    const cv::Scalar means = cv::mean(image);
    const double grey = (means[0] + means[1] + means[2]) / 3;
    cv::Scalar factors = cv::Scalar::all(1);
    for (int plane = 0; plane < 3; ++plane) {
        // Means of 50, 100 and 150 give a grey of 100 and the factors 2, 1 and 0.67. A plane of
        // zeros keeps 1, which avoids a division by zero.
        if (means[plane] > 0) factors[plane] = grey / means[plane];
    }
    cv::multiply(image, factors, balanced);
}

/// A number for each pixel: 16 hues, 4 saturations and 4 values.
cv::Mat1b QuantizeHsv(const cv::Mat& hsv) {
    static constexpr auto kHues = binTable(kHueBins);
    static constexpr auto kLevels = binTable(kLevelBins);
    cv::Mat1b colours(hsv.size());
    std::transform(hsv.begin<cv::Vec3b>(), hsv.end<cv::Vec3b>(), colours.begin(), [](const cv::Vec3b& pixel) {
        // Hues above 172 get bin 16, which the remainder folds onto the reds in bin 0.
        const int hue = pixel[1] < kGreyish ? 0 : kHues[pixel[0]] % 16;
        // Hue 60, saturation 150 and value 200 fall into the bins 6, 2 and 3, which gives 6 * 16 +
        // 2 * 4 + 3 = 107. The largest number is 255.
        return static_cast<uchar>(hue * 16 + kLevels[pixel[1]] * 4 + kLevels[pixel[2]]);
    });
    return colours;
}

using Counts = std::array<int, 256>;

Counts countColours(const cv::Mat1b& colours) {
    Counts counts{};
    for (const uchar colour : colours)
        ++counts[colour];
    return counts;
}

std::array<float, 256> sharesOf(const Counts& counts) {
    const int all = std::max(std::reduce(counts.begin(), counts.end()), 1);
    std::array<float, 256> shares;
    std::ranges::transform(counts, shares.begin(),
                           [&](int count) { return static_cast<float>(count) / all; });
    return shares;
}

int check(const cv::Mat& image, const cv::Rect2d& box) {
    if (const int refusal = util::checkColourImage(image)) return refusal;
    return clippedTo(truncated(box), image.size()).empty() ? status::kNoUsableBox : status::kOk;
}

/// Of a resampled region, the pixels that show only what lies in its middle.
cv::Rect middleOf(cv::Size patch, cv::Size region, cv::Size2d middle) {
    const auto margin = [](int pixels, int whole, double part) {
        const double cut = std::max((whole - part) / 2, 1.);
        // The first patch pixel whose centre lies on or past the cut. For 100 pixels scaled to 150
        // with a middle of 50, the cut is 25 and 37.75 is rounded up to 38. The upper limit below
        // keeps the rectangle from being empty.
        const int first = static_cast<int>(std::ceil((cut + 0.5) * pixels / whole - 0.5));
        return std::min(std::max(first, 1), (pixels - 1) / 2);
    };
    const cv::Point start(margin(patch.width, region.width, middle.width),
                          margin(patch.height, region.height, middle.height));
    return {start, cv::Point(patch) - start};
}

}  // namespace

struct OcclutionDetect::Colours {
    Histogram target;
    Histogram core;
    Histogram surroundings;
};

int OcclutionDetect::Init(const cv::Mat& image, const cv::Rect2d& box) {
    if (const int refusal = check(image, box)) return refusal;
    const Colours colours = coloursOf(image, box);
    // Must be set before `ComputeScore`, which reads it.
    foreground_ = colours.core;
    initialScore_ = ComputeScore(colours);
    lastSize_ = truncated(box).size();
    learnsNext_ = false;
    return status::kOk;
}

std::optional<bool> OcclutionDetect::Detect(const cv::Mat& image, const cv::Rect2d& box) {
    if (lastSize_.empty() || check(image, box) != status::kOk) return {};
    const Colours colours = coloursOf(image, box);
    // Decided by the previous call. The stored colours go a fifth of the way to the present ones:
    // a share of 0.5 becomes 0.46 if the core now has 0.3.
    if (learnsNext_) {
        for (std::size_t colour = 0; colour < foreground_.size(); ++colour)
            foreground_[colour] += kLearningRate * (colours.core[colour] - foreground_[colour]);
    }
    const float rise = ComputeScore(colours) - initialScore_;
    const cv::Size size = truncated(box).size();
    const bool hasNewSize = std::abs(size.width - lastSize_.width) > kSteadySize ||
                            std::abs(size.height - lastSize_.height) > kSteadySize;
    // A rise above 0.5 already stops the learning, so that the colours of something moving in
    // front don't become the target's.
    learnsNext_ = hasNewSize && rise <= kLearningRise;
    lastSize_ = size;
    return rise > kOccludedRise;
}

OcclutionDetect::Colours OcclutionDetect::coloursOf(const cv::Mat& image, const cv::Rect2d& box) {
    const double meanSide = (box.width + box.height) / 2;
    // As much on both sides of the target, so that its edges lie between two pixels.
    const auto surrounding = [&](double side, int whole) {
        // A box of 40 by 80 has a mean side of 60 and gets a region of 100 by 140. In an image 90
        // wide, 89 becomes 88, since 88 - 40 is even.
        const double wanted = std::round(side + meanSide);
        const int possible = wanted > whole ? whole - 1 : static_cast<int>(wanted);
        return std::max(possible - (possible - static_cast<int>(side)) % 2, 1);
    };
    const cv::Size area(surrounding(box.width, image.cols), surrounding(box.height, image.rows));
    const double scale = std::sqrt(kPatchArea / area.area());
    cv::Mat patch(cv::Size2d(area) * scale, image.type());
    GetSubwindow(image, centreOf(box), area, patch);
    BalanceGrayWorld(patch, patch);
    cv::cvtColor(patch, patch, cv::COLOR_BGR2HSV);
    const cv::Mat1b colours = QuantizeHsv(patch);

    const auto coreSide = [&](double side) {
        return std::max(side - kCoreMargin * meanSide, kLeastCoreSide);
    };
    const cv::Size2d core(coreSide(box.width), coreSide(box.height));
    const Counts target = countColours(colours(middleOf(patch.size(), area, box.size())));
    Counts surroundings = countColours(colours);
    // The target's pixels are part of the patch, so no count falls below zero.
    std::ranges::transform(surroundings, target, surroundings.begin(), std::minus());
    return {.target = sharesOf(target),
            .core = sharesOf(countColours(colours(middleOf(patch.size(), area, core)))),
            .surroundings = sharesOf(surroundings)};
}

float OcclutionDetect::ComputeScore(const Colours& colours) const {
    // Keeps the logarithm finite for a colour missing on one side. If it has a share of 0.5 in
    // both target and surroundings but none in the foreground, it adds 0.5 * ln(5001), about 4.26.
    constexpr double kLeastShare = 0.0001;
    double score = 0;
    for (std::size_t colour = 0; colour < foreground_.size(); ++colour)
        score += colours.target[colour] *
                 std::log((colours.surroundings[colour] + kLeastShare) / (foreground_[colour] + kLeastShare));
    return static_cast<float>(score);
}

}  // namespace vexa
