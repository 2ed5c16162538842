#pragma once

#include <cstdint>
#include <vector>

#include <opencv2/core/mat.hpp>

namespace vexa {

/// Learns which colours are a target's and which those around it, and finds the target by them. Patches are
/// BGR in bytes. Only the first call for a size allocates.
class ColourModel {
public:
    /// What is counted in a patch, and by what the counts are divided.
    struct Areas {
        cv::Rect foreground;  ///< Lies within the target.
        cv::Rect target;      ///< All outside it is background.
        double foregroundSize;
        double backgroundSize;
    };

    /// Colours of the same `bitsPerChannel` highest bits, at most 8, are one.
    ColourModel(int bitsPerChannel, double learningRate);

    void Train(const cv::Mat& patch, const Areas& areas, bool first);
    /// For each place of such a window in the patch, how likely the pixels in it are the target's. The result
    /// lives until the next call.
    [[nodiscard]] const cv::Mat& GetResponse(const cv::Mat& patch, cv::Size window);

private:
    struct Histogram {
        std::vector<int> counts;
        std::vector<float> shares;
    };

    void countColours(const cv::Mat& patch, const Areas& areas);
    void count(const std::uint8_t* row, int begin, int end, Histogram& histogram) const;
    void averageOver(cv::Size window);

    int bits_;
    double learningRate_;
    Histogram foreground_, background_;
    std::vector<float> likelihoods_;  ///< Of each colour.
    cv::Mat1f likelihoodMap_;         ///< Of the patch's pixels.
    std::vector<float> columnSums_;
    cv::Mat response_;
};

}  // namespace vexa
