/*
 * Turns the histograms of an image's cells into feature channels. `compute` prepares what all
 * channels share: the joined directions and, for each cell, four factors that even out its
 * strength. `write` then builds one channel at a time from them, so it needs a preceding `compute`
 * and can be called in any order. A value is first scaled by its block's factor, then clipped,
 * then weighted.
 */
#include "tracking/single/kernels/histogram_channels.h"

#include <algorithm>
#include <cmath>

#include <opencv2/core.hpp>

namespace vexa {
namespace {

constexpr int kBlocks = 4;

}  // namespace

void HistogramChannels::compute(const cv::Mat& image, const Settings& settings) {
    settings_ = settings;
    histograms_.compute(image, settings.histograms);
    if (settings.kind == Kind::Plain || cells().empty()) return;
    if (settings.kind == Kind::Fhog) joinOpposites();
    // For `Fhog` the strength is measured on the joined directions, which must therefore be ready.
    measureBlocks(settings.kind == Kind::Fhog ? unsigned_ : histograms_.rows());
}

void HistogramChannels::write(int channel, float* plane) const {
    if (cells().empty()) return;
    const cv::Mat1f& directions = histograms_.rows();
    const int bins = directions.rows;
    // `add` only adds to the plane. It also leaves zeros in the `Fhog` channels behind the
    // texture.
    std::fill_n(plane, directions.cols, 0.f);
    if (settings_.kind == Kind::Plain) {
        const float* direction = directions[channel];
        // Four times the clipped value matches the range of a sum over four blocks: a clip of 0.25
        // gives at most 1.
        for (int cell = 0; cell < directions.cols; ++cell)
            plane[cell] = kBlocks * std::min(direction[cell], settings_.clip);
    } else if (settings_.kind == Kind::Blocks) {
        // With 8 bins, channel 19 is direction 3 in block 2.
        add(directions[channel % bins], channel / bins, 1, plane);
    } else if (settings_.kind == Kind::Summed) {
        addAllBlocks(directions[channel], 1, plane);
    } else if (channel < bins) {
        addAllBlocks(directions[channel], 0.5f, plane);
    } else if (channel < bins + unsigned_.rows) {
        addAllBlocks(unsigned_[channel - bins], 0.5f, plane);
    } else if (channel < bins + unsigned_.rows + kBlocks) {
        // With 18 bins and 9 joined ones, channel 29 sums all directions in block 2.
        for (int bin = 0; bin < bins; ++bin)
            add(directions[bin], channel - bins - unsigned_.rows, 0.2357f, plane);
    }
}

void HistogramChannels::joinOpposites() {
    const cv::Mat1f& signedRows = histograms_.rows();
    // Bin i is joined with bin i + half, such as 0 with 9 of 18. The number of bins must be even,
    // or the last would be lost.
    const int half = signedRows.rows / 2;
    cv::add(signedRows.rowRange(0, half), signedRows.rowRange(half, 2 * half), unsigned_);
}

void HistogramChannels::measureBlocks(const cv::Mat1f& directions) {
    energies_.assign(directions.cols, 0);
    for (int row = 0; row < directions.rows; ++row) {
        const float* direction = directions[row];
        for (int cell = 0; cell < directions.cols; ++cell)
            energies_[cell] += direction[cell] * direction[cell];
    }
    measureCorners();
    blocks_.create(kBlocks, directions.cols);
    for (int block = 0; block < kBlocks; ++block) {
        // Block 0 lies around the cell's lower right corner, 1 around the lower left, 2 around the
        // upper right and 3 around the upper left.
        const cv::Point corner(1 - block % 2, 1 - block / 2);
        // This is only a view of the block's row. Size and type match, so the copy lands in
        // `blocks_` itself.
        cv::Mat factors(cells(), CV_32F, blocks_[block]);
        corners_(cv::Rect(corner, cells())).copyTo(factors);
    }
}

/// A corner on the image's border takes the factor of its neighbour inside. Where there is none, since the
/// image has a single row or column of cells, a cell is its own neighbour.
void HistogramChannels::measureCorners() {
    const auto [columns, rows] = cells();
    // Keeps the factor finite where there are no edges: cells of 4 pixels give 2.5e-5 / 256, and
    // thus at most 3200.
    const auto tiny = static_cast<float>(2.5e-5 / std::pow(settings_.histograms.cellSize, 4));
    corners_.create(rows + 1, columns + 1);
    for (int row = 0; row <= rows; ++row) {
        // With 5 rows, corner row 0 takes cell rows 0 and 1 like corner row 1, and corner row 5
        // takes 3 and 4.
        const int below = std::clamp(row, 1, std::max(rows - 1, 1));
        const float* upper = energies_.data() + (below - 1) * columns;
        const float* lower = energies_.data() + std::min(below, rows - 1) * columns;
        for (int column = 0; column <= columns; ++column) {
            const int right = std::clamp(column, 1, std::max(columns - 1, 1));
            const int left = right - 1;
            const int last = std::min(right, columns - 1);
            const float energy = upper[left] + upper[last] + lower[left] + lower[last];
            corners_(row, column) = 1 / std::sqrt(energy + tiny);
        }
    }
}

void HistogramChannels::add(const float* direction, int block, float factor, float* plane) const {
    const float* evenOut = blocks_[block];
    const float clip = settings_.clip;
    for (int cell = 0; cell < blocks_.cols; ++cell)
        plane[cell] += factor * std::min(direction[cell] * evenOut[cell], clip);
}

void HistogramChannels::addAllBlocks(const float* direction, float factor, float* plane) const {
    for (int block = 0; block < kBlocks; ++block)
        add(direction, block, factor, plane);
}

}  // namespace vexa
