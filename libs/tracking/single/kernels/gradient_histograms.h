#pragma once

#include <span>
#include <vector>

#include "tracking/single/kernels/histogram_channels.h"

/// Features of a patch's edges: each cell of 4 x 4 pixels tells how strong they are in each direction.
namespace vexa {

/// Extracts from patches of one size, without an allocation for a patch.
class HogFeatureExtractor {
public:
    /// The mode chooses the kind of histogram and which of its channels are delivered; see the table in the
    /// source.
    void Configure(cv::Size patch, int mode);
    [[nodiscard]] int ChannelCount() const;

    /// The patch is BGR or grey, in bytes. Each channel goes into one of the planes, which are matrices of
    /// floats with an element for each cell.
    void ExtractPlanes(const cv::Mat& patch, std::span<cv::Mat> planes);
    /// All channels, one after the other, into one continuous matrix.
    void ExtractBlock(const cv::Mat& patch, cv::Mat& block);

private:
    /// What is computed, and which of its channels are delivered.
    struct Mode {
        HistogramChannels::Settings settings;
        int first = 0;
        int count = 0;
    };

    static Mode describe(int mode);
    void compute(const cv::Mat& patch);

    Mode mode_;
    cv::Mat grey_;
    HistogramChannels channels_;
};

/// Appends the first `kept` planes of the image's features, or all if that is 0.
void FhogToMatList(std::vector<cv::Mat>& planes, const cv::Mat& image, int cellSize, int orientations,
                   int kept, float clip);
/// The same planes one after the other in the memory of one row.
void FhogToMat(cv::Mat& row, const cv::Mat& image, int cellSize, int orientations, int kept, float clip);

/// The image is grey, in floats.
void GradientMagnitudeMap(const cv::Mat& image, cv::Mat& magnitudes);

}  // namespace vexa
