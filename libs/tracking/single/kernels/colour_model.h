#pragma once

#include <cstdint>
#include <vector>

#include <opencv2/core/mat.hpp>

namespace vexa {

/// Learns which colours are the target's and which are those around it, and finds the target by them. Patches
/// are BGR in bytes. Only the first calls for a size allocate.
class ColourModel {
public:
    /// `binsPerChannel` is a power of two, up to 256.
    ColourModel(int binsPerChannel, double learningRate);

    /// Counts the pixels within `foreground` for the target and those outside `target` for what is around it.
    void Train(const cv::Mat& patch, const cv::Rect& foreground, const cv::Rect& target, bool first);
    /// For each place of a window of this size in the patch, how likely its pixels are the target's. The
    /// result lives until the next call.
    [[nodiscard]] const cv::Mat& GetResponse(const cv::Mat& patch, cv::Size window);

private:
    struct Histogram {
        std::vector<int> counts;
        std::vector<float> shares;
    };

    [[nodiscard]] int binOf(const std::uint8_t* pixel) const;

    int bitsPerChannel_;
    float learningRate_;
    Histogram foreground_, background_;
    std::vector<float> likelihoods_;  ///< For each colour.
    cv::Mat likelihoodMap_;
    std::vector<float> columnSums_;
    cv::Mat response_;
};

}  // namespace vexa
