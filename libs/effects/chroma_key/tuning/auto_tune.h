#pragma once

#include <memory>
#include <string>

#include <opencv2/core/mat.hpp>

#include "effects/chroma_key/tuning/searches.h"

namespace zurn::bokeh_blur {

class ChromaKeyFilterWrapper;

/// Finds similarity and smoothness for one still frame, by keying it again and again and measuring how much
/// of the person goes and how much of the screen stays. Each int is 0, or -1 for refused input or a failure,
/// which leaves the outputs as they were. One thread at a time.
class AutoTune {
public:
    /// A keyer for BGRA whose divisors are both 100. Tunings change its key colour and its background.
    [[nodiscard]] int SetFilter(std::shared_ptr<ChromaKeyFilterWrapper> filter);
    /// BGR or BGRA; its pixels are shared.
    [[nodiscard]] int SetImage(const cv::Mat& image);
    /// The two parameters that are the same in every trial.
    int GetResult(float& spill, float& edge_enhancement) const;

    /// `manual`: the user has picked the key colour, so it stays. Otherwise pure green or blue may take its
    /// place, where that works better.
    [[nodiscard]] int Optimize(const cv::Scalar& key, float& similarity, float& smoothness,
                               cv::Scalar& tuned_key, bool manual);
    /// The same with a mask of bytes of the frame's size, 255 for the person. A blue key does without it.
    [[nodiscard]] int OptimizeWithMask(const cv::Scalar& key, const cv::Mat& mask, float& similarity,
                                       float& smoothness, cv::Scalar& tuned_key, bool manual);

    // The measures. An alpha has a float from 0 to 1 for each pixel of the frame: below 0.01 the pixel is
    // removed, below 0.99 it is damaged.

    /// Of an image of red, green and blue bytes: one channel of floats.
    [[nodiscard]] static cv::Mat ComputeChromaDistance(const cv::Mat& rgb, const cv::Scalar& key);
    /// "green", "blue" or "other_color".
    static int DetectColorTendency(const cv::Scalar& key, std::string& tendency);
    /// The share of the person that is damaged.
    [[nodiscard]] static int CalPersonAreaLossWithMask(const cv::Mat& alpha, const cv::Mat& mask,
                                                       float& loss);
    /// The share of all else that is not removed.
    [[nodiscard]] int CalBackgroundAreaKeepWithMask(const cv::Mat& alpha, const cv::Mat& mask,
                                                    float& keep) const;
    /// The share that is damaged of what lies far from the key.
    [[nodiscard]] static int CalProtectedAreaLossWithoutMask(const cv::Mat& alpha, const cv::Mat& distances,
                                                             float& loss);
    /// The share that is not removed of what lies near the key.
    [[nodiscard]] static int CalTargetAreaKeepWithoutMask(const cv::Mat& alpha, const cv::Mat& distances,
                                                          float& keep);
    /// The same from a BGRA frame,
    [[nodiscard]] static int CalculateTargetAreaKeepWithoutMask(const cv::Mat& frame, const cv::Mat& alpha,
                                                                const cv::Scalar& key, float& keep);
    /// and the share that is removed.
    [[nodiscard]] static int CalculateBackgroundRemovalRatioWithMask(const cv::Mat& frame,
                                                                     const cv::Mat& alpha,
                                                                     const cv::Scalar& key, float& removal);

private:
    struct Tuning {
        cv::Scalar key;
        float similarity = 0;
        float smoothness = 0;
    };
    using Outcome = std::optional<Tuning>;
    struct Complaints;

    static const Tuning kDefaultGreen, kDefaultBlue;

    // The strategies. Masks have one channel.
    Outcome OptimizeWithMask_manual(const cv::Scalar& key, const cv::Mat& mask);
    Outcome OptimizeWithMask_without_manual(const cv::Scalar& key, const cv::Mat& mask);
    Outcome OptimizeWithoutMask_manual(const cv::Scalar& key);
    Outcome OptimizeWithoutMask_for_person_blue_without_manual(const cv::Scalar& key);
    Outcome OptimizeWithoutMask_without_manual(const cv::Scalar& key);

    // The searches, with the key that the filter has.
    float OptimizeSimilarityWithMask(const cv::Mat& mask, Guide guide);
    float OptimizeSmoothnessWithMask(const cv::Mat& mask, float similarity, Guide guide);
    float OptimizeSimilarityWithoutMask(const cv::Mat& distances);
    float OptimizeSmoothnessWithoutMask(const cv::Mat& distances, float similarity);

    /// False without a frame or a filter.
    [[nodiscard]] bool prepare(const cv::Scalar& key);
    /// The alpha of the keyed frame; empty after a failure.
    cv::Mat trial(float similarity, float smoothness);
    /// The same for a tuning's result, with a line in the log.
    cv::Mat verify(const Tuning& tuning);
    /// `map` is the mask or the distances, as the guide says.
    std::optional<KeyQuality> judge(const cv::Mat& alpha, const cv::Mat& map, Guide guide,
                                    const Complaints& complaints) const;
    /// How much of the area that has the colour `key` the tuning removes.
    std::optional<float> removalBy(const Tuning& tuning, const cv::Scalar& key);
    /// The tuning, or the default of a green or blue key in the place of one whose edges are far too soft.
    static Tuning orDefault(const Tuning& tuning, const std::string& tendency);
    static int tell(const Outcome& outcome, float& similarity, float& smoothness, cv::Scalar& key);

    cv::Mat image_;
    std::shared_ptr<ChromaKeyFilterWrapper> filter_;
};

}  // namespace zurn::bokeh_blur
