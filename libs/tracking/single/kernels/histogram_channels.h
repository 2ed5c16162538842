#pragma once

#include "tracking/single/kernels/cell_histograms.h"

namespace vexa {

/// An image's features, made of its cells' histograms: channels with a float for each cell.
class HistogramChannels {
public:
    /// Each cell lies in four blocks of 2 x 2 cells. An edge counts the less, the stronger the others of its
    /// block are; only `Plain` counts it as it is.
    enum class Kind {
        Fhog,    ///< The directions, then the directions without their sign, then the texture in each block,
                 ///< then zeros.
        Blocks,  ///< All directions in the first block, then all in the next one.
        Summed,  ///< The directions, summed over the blocks.
        Plain,   ///< The directions.
    };

    struct Settings {
        Kind kind = Kind::Fhog;
        float clip = 0.2f;  ///< The most that an edge can count.
        CellHistograms::Settings histograms;
    };

    void compute(const cv::Mat& image, const Settings& settings);

    [[nodiscard]] cv::Size cells() const { return histograms_.cells(); }
    /// Channels behind the last one are 0.
    void write(int channel, float* plane) const;

private:
    void joinOpposites();
    void measureBlocks(const cv::Mat1f& directions);
    void measureCorners();
    void add(const float* direction, int block, float factor, float* plane) const;
    void addAllBlocks(const float* direction, float factor, float* plane) const;

    Settings settings_;
    CellHistograms histograms_;
    cv::Mat1f unsigned_;  ///< The histograms' rows, with opposite directions joined.
    std::vector<float> energies_;
    cv::Mat1f corners_;
    cv::Mat1f blocks_;  ///< For each of a cell's blocks a row of factors that even out its strength.
};

}  // namespace vexa
