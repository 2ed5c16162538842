/*
 * Learns a correlation filter in the Fourier domain and answers with a map of how well each
 * displacement fits. `Init` prepares the window, the transforms, the label spectrum and the
 * interpolation tables for one patch size, and must come first. `Train` turns the planes into
 * windowed spectra, blends them and their energies into running means and derives a weight for
 * each frequency. `Detect` needs those means and weights: it sums the channels' agreement,
 * transforms it back to cells and interpolates these to pixels.
 */
#include "tracking/single/kernels/translation_filter.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include <opencv2/core.hpp>
#include <opencv2/imgproc.hpp>

#include "tracking/single/kernels/cyclic_peak.h"
#include "tracking/single/siamese_utilities.h"

namespace vexa {
namespace {

// OpenCV's own functions that set a matrix or add a number allocate each time.
void clear(cv::Mat& matrix) {
    // Clears one run of bytes, so the matrix must be continuous, as those made by `create` are.
    // The loops that walk a whole matrix from `ptr<float>()` rely on the same.
    std::memset(matrix.data, 0, matrix.total() * matrix.elemSize());
}

/// Adds the square of each complex number.
void addSquares(const cv::Mat& spectrum, cv::Mat& sums) {
    const float* in = spectrum.ptr<float>();
    float* out = sums.ptr<float>();
    const int count = static_cast<int>(sums.total());
    for (int i = 0; i < count; ++i)
        out[i] += in[2 * i] * in[2 * i] + in[2 * i + 1] * in[2 * i + 1];
}

/// Adds one channel's share of the response: how far the spectrum agrees with what was learned.
void addAgreement(const cv::Mat& mean, const cv::Mat& present, const cv::Mat& weights, cv::Mat& sums) {
    const float* a = mean.ptr<float>();
    const float* b = present.ptr<float>();
    const float* weight = weights.ptr<float>();
    float* out = sums.ptr<float>();
    const int count = static_cast<int>(weights.total());
    for (int i = 0; i < count; ++i) {
        // Multiplies the conjugate of what was learned by the present value: 1+2i and 3+4i give
        // 11-2i. Equal spectra give real numbers, hence no shift, while a moved target leaves
        // phases that move the response's peak.
        const int re = 2 * i;
        const int im = re + 1;
        out[re] += (a[re] * b[re] + a[im] * b[im]) * weight[i];
        out[im] += (a[re] * b[im] - a[im] * b[re]) * weight[i];
    }
}

void learn(const std::vector<cv::Mat>& present, std::vector<cv::Mat>& means, double rate, bool first) {
    means.resize(present.size());
    for (std::size_t i = 0; i < present.size(); ++i) {
        // The first training has to copy, since `accumulateWeighted` needs a mean of the same size
        // to blend into: mean * (1 - rate) + present * rate.
        if (first)
            present[i].copyTo(means[i]);
        else
            cv::accumulateWeighted(present[i], means[i], rate);
    }
}

float between(float first, float second, float fraction) {
    return first + (second - first) * fraction;
}

}  // namespace

PatchAreas ComputeNormalizedAreas(cv::Size patch) {
    // Undoes the surroundings, which add half the sum of the target's width and height to each
    // extent. A patch of 70 x 50 gives 0.75 * 70 - 0.25 * 50 = 40 and 0.75 * 50 - 0.25 * 70 = 20.
    // That leaves 30 pixels both ways, so the radius is 15 and the displacements are 31 x 31.
    const auto targetSide = [](int side, int other) {
        return std::max(static_cast<int>(std::round(0.75 * side - 0.25 * other)), 1);
    };
    const cv::Size target(targetSide(patch.width, patch.height), targetSide(patch.height, patch.width));
    const int radius = std::min(patch.width - target.width, patch.height - target.height) / 2;
    return {target, {2 * radius + 1, 2 * radius + 1}};
}

void TranslationFilter::Init(cv::Size patch) {
    // Integer division drops the pixels after the last whole cell: 70 x 50 with cells of 4 gives
    // 17 x 12.
    const cv::Size grid = patch / settings_.cellSize;
    const PatchAreas areas = ComputeNormalizedAreas(patch);
    window_ = vot::CreateHannWindow(grid);
    toSpectrum_ = cv::hal::DFT2D::create(grid.width, grid.height, CV_32F, 1, 2, 0, grid.height);
    fromSpectrum_ = cv::hal::DFT2D::create(grid.width, grid.height, CV_32F, 2, 1,
                                           CV_HAL_DFT_INVERSE | CV_HAL_DFT_SCALE, grid.height);

    // Counted in cells: a target of 40 x 20 gives 28.28 * 0.0625 / 4, about 0.44, with the default
    // settings.
    const double sigma = std::sqrt(areas.target.area()) * settings_.sigmaFactor / settings_.cellSize;
    cv::Mat peak = cyclicPeak(grid.height, sigma).t() * cyclicPeak(grid.width, sigma);
    cv::dft(peak, peak, cv::DFT_COMPLEX_OUTPUT);
    // The real part is enough, since a peak that is symmetric about the first cell has no
    // imaginary one.
    cv::extractChannel(peak, labels_, 0);

    columns_ = neighboursOf(areas.displacements.width, grid.width);
    rows_ = neighboursOf(areas.displacements.height, grid.height);
    cellResponse_.create(grid, CV_32F);
    wideRows_.create(grid.height, areas.displacements.width, CV_32F);
    response_.create(areas.displacements, CV_32F);
}

std::vector<TranslationFilter::Neighbours> TranslationFilter::neighboursOf(int displacements,
                                                                           int cells) const {
    // The cell without a displacement is the first, and those before it are the last.
    const int radius = (displacements / settings_.cellSize - 1) / 2;
    // For 31 displacements and cells of 4 the radius is 3 and the count 7. In a grid of 17 these
    // are the cells 14, 15, 16, 0, 1, 2 and 3. Clamping repeats the outermost cell beyond either
    // end.
    const int count = 2 * radius + 1;
    const auto cellAt = [&](int place) { return (std::clamp(place, 0, count - 1) - radius + cells) % cells; };
    std::vector<Neighbours> neighbours(displacements);
    for (int i = 0; i < displacements; ++i) {
        // Lines up the centres of both scales, so that the middle displacement falls exactly on
        // cell 0: 15.5 * 7 / 31 - 0.5 = 3, the middle place of 7.
        const double place = (i + 0.5) * count / displacements - 0.5;
        const int before = static_cast<int>(std::floor(place));
        neighbours[i] = {cellAt(before), cellAt(before + 1), static_cast<float>(place - before)};
    }
    return neighbours;
}

void TranslationFilter::transform(std::span<const cv::Mat> planes) {
    spectra_.resize(planes.size());
    for (std::size_t i = 0; i < planes.size(); ++i) {
        cv::multiply(planes[i], window_, windowed_);
        spectra_[i].create(window_.size(), CV_32FC2);
        toSpectrum_->apply(windowed_.data, windowed_.step, spectra_[i].data, spectra_[i].step);
    }
}

void TranslationFilter::Train(std::span<const cv::Mat> planes, bool first) {
    transform(planes);
    energies_.resize(settings_.hasEnergyPerChannel ? planes.size() : 1);
    for (cv::Mat& energy : energies_) {
        energy.create(window_.size(), CV_32F);
        // `create` keeps the old values when the size is the same, and `addSquares` only adds to
        // them.
        clear(energy);
    }
    // With a single energy the remainder is 0 for every channel, so they are summed. `Detect`
    // picks the weights by the same rule.
    for (std::size_t i = 0; i < spectra_.size(); ++i)
        addSquares(spectra_[i], energies_[i % energies_.size()]);
    learn(spectra_, meanSpectra_, settings_.learningRate, first);
    learn(energies_, meanEnergies_, settings_.learningRate, first);

    weights_.resize(energies_.size());
    for (std::size_t i = 0; i < weights_.size(); ++i)
        weigh(meanEnergies_[i], weights_[i]);
}

void TranslationFilter::weigh(const cv::Mat& energies, cv::Mat& weights) const {
    weights.create(energies.size(), CV_32F);
    // The forward transform isn't scaled, so energies grow with the number of cells, and lambda
    // has to grow along: 0.001 * 204 = 0.204 for 17 x 12. A positive lambda also keeps a frequency
    // without energy from dividing by 0.
    const auto lambda = static_cast<float>(settings_.lambda * static_cast<double>(energies.total()));
    const float* label = labels_.ptr<float>();
    const float* energy = energies.ptr<float>();
    float* weight = weights.ptr<float>();
    const int count = static_cast<int>(energies.total());
    for (int i = 0; i < count; ++i)
        weight[i] = label[i] / (energy[i] + lambda);
}

const cv::Mat& TranslationFilter::Detect(std::span<const cv::Mat> planes) {
    transform(planes);
    responseSpectrum_.create(window_.size(), CV_32FC2);
    clear(responseSpectrum_);
    for (std::size_t i = 0; i < spectra_.size(); ++i)
        addAgreement(meanSpectra_[i], spectra_[i], weights_[i % weights_.size()], responseSpectrum_);
    fromSpectrum_->apply(responseSpectrum_.data, responseSpectrum_.step, cellResponse_.data,
                         cellResponse_.step);
    enlargeResponse();
    return response_;
}

void TranslationFilter::enlargeResponse() {
    // Works on one axis at a time: each row of cells is widened once, and the second loop then
    // mixes two finished rows for each row of the response.
    for (int row = 0; row < cellResponse_.rows; ++row) {
        const float* cells = cellResponse_.ptr<float>(row);
        float* wide = wideRows_.ptr<float>(row);
        for (const auto& [first, second, fraction] : columns_)
            *wide++ = between(cells[first], cells[second], fraction);
    }
    for (int row = 0; row < response_.rows; ++row) {
        const auto& [first, second, fraction] = rows_[row];
        const float* above = wideRows_.ptr<float>(first);
        const float* below = wideRows_.ptr<float>(second);
        float* out = response_.ptr<float>(row);
        for (int column = 0; column < response_.cols; ++column)
            out[column] = between(above[column], below[column], fraction);
    }
}

}  // namespace vexa
