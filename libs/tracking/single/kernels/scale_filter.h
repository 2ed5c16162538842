#pragma once

#include <vector>

#include <opencv2/core/mat.hpp>

namespace vexa {

/// Finds how much a target has grown or shrunk, from the features of samples that are cut around it at a row
/// of sizes. Only `Init` and the first training allocate.
class ScaleFilter {
public:
    struct Settings {
        double learningRate = 0.025;
        double sigmaFactor = 0.25;  ///< The width of the peak that the right sample gives.
        int sampleCount = 33;
        double step = 1.02;     ///< From one sample's size to the next.
        double lambda = 0.001;  ///< The higher, the less weak frequencies count.
        /// Samples have the target's size in the translation filter's patch, times this factor, but no larger
        /// an area than the next.
        double modelFactor = 1;
        double modelMaxArea = 512;
    };

    explicit ScaleFilter(const Settings& settings);

    /// Starts from the target's present size and keeps what was learned. `background` is the target with its
    /// surroundings; `normTarget` its size in the translation filter's patch.
    void Init(cv::Size target, cv::Size normTarget, cv::Size background, cv::Size image);
    /// To which each sample is to be resized before its features are taken.
    [[nodiscard]] cv::Size ModelPatchSize() const { return modelSize_; }
    /// The size in the image that belongs to a sample. The first is the largest.
    [[nodiscard]] cv::Size SampleSize(int sample) const;

    /// A row of floats holds the features of one sample.
    void Train(const cv::Mat& samples, bool first);
    /// Returns the target's new size, which stays as it is unless another fits better.
    [[nodiscard]] cv::Size Detect(const cv::Mat& samples);

private:
    [[nodiscard]] int bestSample();
    void transform(const cv::Mat& samples);

    Settings settings_;
    int present_;                 ///< The sample of the present size.
    std::vector<float> factors_;  ///< The size of each sample, relative to the present one.
    std::vector<float> window_;   ///< The weight of each sample.
    std::vector<float> labels_;   ///< The spectrum of the peak that the right sample shall give.
    cv::Size modelSize_;
    cv::Size target_;
    float scale_ = 1;  ///< The target's present size, relative to `target_`.
    float minScale_ = 1;
    float maxScale_ = 1;
    cv::Mat1f waves_;         ///< For each frequency a row of cosines and one of negative sines.
    cv::Mat1f spectrum_;      ///< Of the samples: two rows for each frequency, like the waves.
    cv::Mat1f meanSpectrum_;  ///< What was learned.
    std::vector<float> meanEnergy_;
    std::vector<float> response_;
};

}  // namespace vexa
