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
        double sigmaFactor = 0.25;
        int sampleCount = 33;
        double step = 1.02;  ///< From one sample's size to the next.
        double lambda = 0.001;
        double modelFactor = 1;
        double modelMaxArea = 512;
    };

    explicit ScaleFilter(const Settings& settings);

    /// Starts from the target's present size and keeps what was learned. `normTarget` is the target's size in
    /// the patch of the translation filter.
    void Init(cv::Size target, cv::Size normTarget, cv::Size background, cv::Size image);
    /// To which each sample is to be resized before its features are taken.
    [[nodiscard]] cv::Size ModelPatchSize() const { return modelSize_; }
    /// The size in the image that belongs to a sample.
    [[nodiscard]] cv::Size SampleSize(int sample) const;

    /// A row of floats holds the features of one sample.
    void Train(const cv::Mat& samples, bool first);
    /// Returns the target's new size. It stays as it is if no other fits better.
    [[nodiscard]] cv::Size Detect(const cv::Mat& samples);

private:
    void transform(const cv::Mat& samples);
    [[nodiscard]] int bestSample();

    Settings settings_;
    int neutral_;                 ///< The sample of the present size.
    std::vector<float> factors_;  ///< The size of each sample relative to the present one.
    std::vector<float> window_;   ///< Its weight.
    cv::Size modelSize_;
    cv::Size target_;
    float scale_ = 1;  ///< The target's present size relative to `target_`.
    float minScale_ = 1;
    float maxScale_ = 1;
    cv::Mat waves_;     ///< For each frequency a row of cosines and one of sines.
    cv::Mat spectrum_;  ///< Along the samples, with two rows for each frequency.
    cv::Mat learned_;   ///< Its running mean.
    std::vector<float> energy_;
};

}  // namespace vexa
