/*
 * Measures how good a keying is from its alpha. A ratio tells which part of an area has an alpha
 * beyond a limit; the area comes either from a mask or from the chroma distances to the key, for
 * which Area picks the threshold. belongTogether() checks the inputs, Tally counts, and its
 * ratioOr() settles what an empty area means. Nothing is kept between calls, and a refused call
 * leaves its output unwritten.
 */
#include <iostream>

#include <opencv2/imgproc.hpp>

#include "effects/chroma_key/key_color.h"
#include "effects/chroma_key/tuning/auto_tune.h"
#include "foundation/log.h"

namespace zurn::bokeh_blur {
namespace {

using namespace qorm::bokeh_blur;

constexpr int kRefused = -1;

// From these alphas on, a pixel counts as kept at all, and as kept whole.
constexpr float kLeastRetained = 0.01F;
// For alphas made from bytes, 2/255 is removed and 3/255 retained; 252/255 is damaged and 253/255
// whole.
constexpr float kLeastWhole = 0.99F;
// Limits of a mask's bytes. What lies between the two counts for both.
constexpr int kMostOfNoPerson = 128;
// A soft edge of 200 is thus person for the loss and background for the keep, while 128 is only
// background and 231 only person.
constexpr int kMostOfBackground = 230;

/// How an area is cut from a map of distances: by the candidate that gives the largest one within the limits.
struct AreaRule {
    cv::CmpTypes comparison;
    std::array<float, 6> candidates;
    // Taken when no candidate fits. It isn't held to the limits, so the area may then be empty.
    float otherwise;
    float leastShare, mostShare;
};
// Far from the key. A higher threshold shrinks this area, so the lowest candidate within the
// limits wins: with shares of 0.95, 0.90 and 0.80 at 0.11, 0.13 and 0.15, the first is too large
// and 0.13 is taken.
constexpr AreaRule kProtected{cv::CMP_GT, {0.11F, 0.13F, 0.15F, 0.17F, 0.19F, 0.22F}, 0.14F, 0.04F, 0.92F};
// Near the key. Here a higher threshold widens the area, so the highest candidate within the
// limits wins, unless it adds no pixels to a lower one.
constexpr AreaRule kTarget{cv::CMP_LE, {0.07F, 0.08F, 0.09F, 0.10F, 0.11F, 0.13F}, 0.09F, 0.02F, 0.85F};

struct Area {
    Area(const cv::Mat& distances, const AreaRule& rule) : threshold(rule.otherwise) {
        int largest = 0;
        for (const float candidate : rule.candidates) {
            cv::compare(distances, candidate, pixels, rule.comparison);
            const int count = cv::countNonZero(pixels);
            const float share = static_cast<float>(count) / static_cast<float>(distances.total());
            if (share <= rule.leastShare || share >= rule.mostShare || count <= largest) continue;
            largest = count;
            threshold = candidate;
        }
        // Needed because `pixels` still holds the last candidate tried, not the chosen one.
        cv::compare(distances, threshold, pixels, rule.comparison);
    }

    float threshold;
    cv::Mat pixels;
};

/// How many pixels of an area are among the counted ones.
struct Tally {
    // Both masks hold 0 or 255 for each pixel, as OpenCV's comparisons write them, so & leaves
    // just the pixels they share.
    Tally(const cv::Mat& area, const cv::Mat& counted)
        : total(cv::countNonZero(area)), count(cv::countNonZero(area & counted)) {}

    // 250 of 1000 give 0.25. For an empty area callers pass 0 for a loss or a removal and 1 for a
    // keep: without a person nothing is lost, but a screen that wasn't found counts as wholly
    // kept.
    [[nodiscard]] float ratioOr(float ofEmptyArea) const {
        return total == 0 ? ofEmptyArea : static_cast<float>(count) / static_cast<float>(total);
    }

    int total;
    int count;
};

bool belongTogether(const cv::Mat& alpha, const cv::Mat& other, int typeOfOther) {
    // The equal size also rules out an empty `other`.
    return !alpha.empty() && alpha.type() == CV_32FC1 && other.type() == typeOfOther &&
           other.size() == alpha.size();
}

Tally tallyTarget(const cv::Mat& bgra, const cv::Scalar& key, const cv::Mat& counted, const char* measure) {
    cv::Mat rgb;
    cv::cvtColor(bgra, rgb, cv::COLOR_BGRA2RGB);
    // The area depends on the frame and the key, not on the alpha, so two tunings measured with
    // one key are compared over the same pixels.
    const Area area(AutoTune::ComputeChromaDistance(rgb, key), kTarget);
    const Tally tally(area.pixels, counted);
    if (tally.total == 0)
        LOG_E() << "Warning: No target pixels found with threshold in " << measure << area.threshold;
    return tally;
}

}  // namespace

cv::Mat AutoTune::ComputeChromaDistance(const cv::Mat& rgb, const cv::Scalar& key) {
    cv::Mat scaled;
    rgb.convertTo(scaled, CV_32F, 1.0 / 255);
    // The pixels go in from 0 to 1, while the key keeps its range from 0 to 255.
    return chromaDistances(scaled, Chroma::of(key));
}

int AutoTune::DetectColorTendency(const cv::Scalar& key, std::string& tendency) {
    constexpr float kNearRed = 118;
    const float green = labDistance(key, kPureGreen);
    const float blue = labDistance(key, kPureBlue);
    const float red = labDistance(key, kPureRed);
    // Nearness to red overrides the rest: at 100 from red a key is "other_color" even if green is
    // only 90 away. Equal distances to green and blue give "green".
    tendency = red < kNearRed ? "other_color" : blue >= green ? "green" : "blue";
    std::cout << "Lab距离 -> green:" << green << ", blue:" << blue << ", red:" << red
              << ", color:" << tendency << std::endl;
    return 0;
}

int AutoTune::CalPersonAreaLossWithMask(const cv::Mat& alpha, const cv::Mat& mask, float& loss) {
    if (!belongTogether(alpha, mask, CV_8UC1)) return kRefused;
    loss = Tally(mask > kMostOfNoPerson, alpha < kLeastWhole).ratioOr(0);
    return 0;
}

int AutoTune::CalBackgroundAreaKeepWithMask(const cv::Mat& alpha, const cv::Mat& mask, float& keep) const {
    // The alpha must fit the current frame as well, which is why this measure isn't static.
    if (!belongTogether(alpha, mask, CV_8UC1) || alpha.size() != image_.size()) return kRefused;
    const Tally retained(mask <= kMostOfBackground, alpha >= kLeastRetained);
    if (retained.total == 0) LOG_W() << "Warning: No background pixels found with threshold ";
    keep = retained.ratioOr(1);
    return 0;
}

int AutoTune::CalProtectedAreaLossWithoutMask(const cv::Mat& alpha, const cv::Mat& distances, float& loss) {
    if (!belongTogether(alpha, distances, CV_32FC1)) return kRefused;
    const Area area(distances, kProtected);
    const Tally damaged(area.pixels, alpha < kLeastWhole);
    loss = damaged.ratioOr(0);
    if (damaged.total == 0) {
        LOG_W() << "Warning: No protected pixels found with threshold " << area.threshold;
    } else {
        LOG_I() << "Chosen threshold: " << area.threshold << ", protected pixel count: " << damaged.total;
        LOG_I() << "Damaged pixels in protected area: " << damaged.count << ", loss ratio: " << loss;
    }
    return 0;
}

int AutoTune::CalTargetAreaKeepWithoutMask(const cv::Mat& alpha, const cv::Mat& distances, float& keep) {
    if (!belongTogether(alpha, distances, CV_32FC1)) return kRefused;
    const Area area(distances, kTarget);
    const Tally retained(area.pixels, alpha >= kLeastRetained);
    keep = retained.ratioOr(1);
    if (retained.total == 0) {
        LOG_W() << "target_pixels_total is 0";
    } else {
        LOG_I() << "Chosen threshold: " << area.threshold << ", target pixel count: " << retained.total;
        LOG_I() << "Kept pixels in target area: " << retained.count << ", keep ratio: " << keep;
    }
    return 0;
}

int AutoTune::CalculateTargetAreaKeepWithoutMask(const cv::Mat& frame, const cv::Mat& alpha,
                                                 const cv::Scalar& key, float& keep) {
    if (!belongTogether(alpha, frame, CV_8UC4)) return kRefused;
    keep = tallyTarget(frame, key, alpha >= kLeastRetained, __func__).ratioOr(1);
    return 0;
}

int AutoTune::CalculateBackgroundRemovalRatioWithMask(const cv::Mat& frame, const cv::Mat& alpha,
                                                      const cv::Scalar& key, float& removal) {
    if (!belongTogether(alpha, frame, CV_8UC4)) return kRefused;
    // The area comes from the colour, not from a mask. This limit is the complement of the one for
    // the keep, so over the same area both add up to 1, even when it is empty.
    removal = tallyTarget(frame, key, alpha < kLeastRetained, __func__).ratioOr(0);
    return 0;
}

}  // namespace zurn::bokeh_blur
