#include "tracking/single/kernels/cell_histograms.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include <opencv2/core/hal/hal.hpp>

namespace vexa {
namespace {

constexpr float kHalfBin = 0.5f;

/// Leaves one gradient for each pixel. The last channel wins a tie.
void keepStrongest(RowGradients& gradients, int channels) {
    const int pixels = static_cast<int>(gradients.down.size()) / channels;
    float* down = gradients.down.data();
    float* along = gradients.along.data();
    for (int pixel = 0; pixel < pixels; ++pixel) {
        float strongest = -1;
        float bestDown = 0;
        float bestAlong = 0;
        for (int i = pixel * channels + channels - 1; i >= pixel * channels; --i) {
            const float strength = down[i] * down[i] + along[i] * along[i];
            const bool better = strength > strongest;
            strongest = better ? strength : strongest;
            bestDown = better ? down[i] : bestDown;
            bestAlong = better ? along[i] : bestAlong;
        }
        down[pixel] = bestDown;
        along[pixel] = bestAlong;
    }
}

/// The eighth of the circle that a gradient points to. It needs no angle, and no branch.
int sectorOf(float down, float along) {
    const int backwards = along < 0;
    const float a = backwards ? -down : down;
    const float b = std::abs(along);
    return 4 * backwards + 2 * int{a > 0} + (int{a <= b} & int{a + b > 0});
}

}  // namespace

void CellHistograms::compute(const cv::Mat& image, const Settings& settings) {
    settings_ = settings;
    cells_ = image.size() / settings.cellSize;
    image.convertTo(pixels_, CV_32F);
    fillShares(acrossShares_, cells_.width);
    fillShares(downShares_, cells_.height);
    counts_.assign((cells_.width + 2) * (cells_.height + 2) * settings.bins, 0);
    for (int row = 0; row < cells_.height * settings.cellSize; ++row) {
        findEdges(row);
        count(downShares_[row]);
    }
    collect();
}

void CellHistograms::fillShares(std::vector<Share>& shares, int cells) const {
    shares.resize(cells * settings_.cellSize);
    for (int pixel = 0; pixel < std::ssize(shares); ++pixel) {
        const float place = (pixel + 0.5f) / settings_.cellSize + 0.5f;
        const int cell = static_cast<int>(place);
        shares[pixel] = settings_.interpolated ? Share{cell, cell + 1 - place, place - cell}
                                               : Share{pixel / settings_.cellSize + 1, 1, 0};
    }
}

void CellHistograms::findEdges(int row) {
    gradients_.compute(pixels_, row);
    if (pixels_.channels() > 1) keepStrongest(gradients_, pixels_.channels());
    const float* down = gradients_.down.data();
    const float* along = gradients_.along.data();
    const int pixels = pixels_.cols;
    strengths_.resize(pixels);
    bins_.resize(pixels);
    cv::hal::magnitude32f(down, along, strengths_.data(), pixels);

    int* bins = bins_.data();
    if (settings_.directions == Directions::Sectors) {
        for (int i = 0; i < pixels; ++i)
            bins[i] = sectorOf(down[i], along[i]);
        return;
    }
    angles_.resize(pixels);
    cv::hal::fastAtan32f(along, down, angles_.data(), pixels, /*angleInDegrees=*/false);
    const float* angles = angles_.data();
    const auto binsInRadian = static_cast<float>(settings_.bins / (2 * std::numbers::pi));
    for (int i = 0; i < pixels; ++i) {
        const int nearest = static_cast<int>(angles[i] * binsInRadian + kHalfBin);
        bins[i] = nearest < settings_.bins ? nearest : 0;
    }
}

void CellHistograms::count(const Share& down) {
    const int nextCell = settings_.bins;
    const int nextRow = (cells_.width + 2) * nextCell;
    float* row = counts_.data() + down.cell * nextRow;
    const Share* shares = acrossShares_.data();
    const float* strengths = strengths_.data();
    const int* bins = bins_.data();
    if (!settings_.interpolated) {
        for (int column = 0; column < std::ssize(acrossShares_); ++column)
            row[shares[column].cell * nextCell + bins[column]] += strengths[column];
        return;
    }
    for (int column = 0; column < std::ssize(acrossShares_); ++column) {
        const Share& across = shares[column];
        float* bin = row + across.cell * nextCell + bins[column];
        const float here = strengths[column] * down.here;
        const float next = strengths[column] * down.next;
        bin[0] += here * across.here;
        bin[nextCell] += here * across.next;
        bin[nextRow] += next * across.here;
        bin[nextRow + nextCell] += next * across.next;
    }
}

/// The cells on the border miss what pixels outside the image would have added.
void CellHistograms::collect() {
    rows_.create(settings_.bins, cells_.area());
    const float border = settings_.interpolated ? 8.f / 7 : 1;
    const float area = static_cast<float>(settings_.cellSize * settings_.cellSize);
    const auto makeUp = [&](int cell, int cells) {
        return (cell == 0 ? border : 1) * (cell == cells - 1 ? border : 1);
    };
    for (int row = 0; row < cells_.height; ++row) {
        for (int column = 0; column < cells_.width; ++column) {
            const float factor = makeUp(row, cells_.height) * makeUp(column, cells_.width) / area;
            const float* counts =
                counts_.data() + ((row + 1) * (cells_.width + 2) + column + 1) * settings_.bins;
            float* cell = rows_.ptr<float>() + row * cells_.width + column;
            for (int bin = 0; bin < settings_.bins; ++bin)
                cell[bin * cells_.area()] = counts[bin] * factor;
        }
    }
}

}  // namespace vexa
