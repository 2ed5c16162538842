/*
 * Delivers selected channels of a patch's gradient histograms, and the strength of an image's
 * gradients. `Configure` turns a mode into settings and a span of channels; each extraction then
 * computes the histograms once and writes out that span. The free functions do the same with
 * histograms of their own, which they build anew in each call, and start at channel 0.
 */
#include "tracking/single/kernels/gradient_histograms.h"

#include <opencv2/core/hal/hal.hpp>
#include <opencv2/imgproc.hpp>

namespace vexa {
namespace {

using Kind = HistogramChannels::Kind;
using Directions = CellHistograms::Directions;

// There are two bins for each orientation, because `Fhog` later joins each bin with its opposite.
HistogramChannels::Settings fhog(int cellSize, int orientations, float clip) {
    return {.kind = Kind::Fhog, .clip = clip, .histograms = {.cellSize = cellSize, .bins = 2 * orientations}};
}

/// All are the directions, the same without their sign, four of texture, and an empty one.
int planesToKeep(int kept, int orientations) {
    // With 9 orientations these are 18 + 9 + 4 + 1 = 32.
    return kept > 0 ? kept : 3 * orientations + 5;
}

}  // namespace

HogFeatureExtractor::Mode HogFeatureExtractor::describe(int mode) {
    // Its channels 0 to 17 are the directions, 18 to 26 those without sign, 27 to 30 the texture.
    // The pairs below are the first channel and the count, so {18, 13} means all but the signed
    // ones.
    const HistogramChannels::Settings signedAndUnsigned = fhog(4, 9, 0.2f);
    const CellHistograms::Settings eight{.bins = 8, .interpolated = false};
    switch (mode) {
        case 11:
            return {signedAndUnsigned, 0, 27};
        case 12:
            return {signedAndUnsigned, 0, 31};
        case 13:
            return {signedAndUnsigned, 0, 18};
        case 14:
            return {signedAndUnsigned, 18, 9};
        case 15:
            return {signedAndUnsigned, 27, 4};
        case 16:
            return {signedAndUnsigned, 18, 13};
        case 21:
            // Nine directions in each of four blocks make 36.
            return {{.kind = Kind::Blocks, .histograms = {.bins = 9}}, 0, 36};
        case 22:
        case 23:
        case 24:
        case 25:
            // Each mode delivers one block: 24 starts at channel 16, the first direction of the
            // third block.
            return {{.kind = Kind::Blocks, .histograms = {.bins = 8}}, 8 * (mode - 22), 8};
        case 26:
            return {{.kind = Kind::Summed, .clip = 0.25f, .histograms = eight}, 0, 8};
        case 27:
        case 28:
        case 29:
        case 30:
            return {{.kind = Kind::Blocks, .clip = 0.25f, .histograms = eight}, 0, 8};
        case 31:
            return {{.kind = Kind::Plain, .clip = 0.25f, .histograms = eight}, 0, 8};
        default:
            break;
    }
    // The numbers left out above, such as 10 or 17, end here; those over 31 go on to the sectors.
    if (mode < 31) return {signedAndUnsigned, 0, 9};
    return {{.kind = Kind::Plain,
             .clip = 0.25f,
             .histograms = {.bins = 8, .directions = Directions::Sectors, .interpolated = false}},
            0,
            8};
}

// Must come before any extraction: until then the count is 0 and nothing is written. The mode is
// set first because `compute` reads its settings.
void HogFeatureExtractor::Configure(cv::Size patch, int mode) {
    mode_ = describe(mode);
    compute(cv::Mat::zeros(patch, CV_8UC3));  // The first real patch then finds all memory there.
}

int HogFeatureExtractor::ChannelCount() const {
    return mode_.count;
}

void HogFeatureExtractor::ExtractPlanes(const cv::Mat& patch, std::span<cv::Mat> planes) {
    compute(patch);
    // The planes must already be allocated, without gaps between their rows, since each is filled
    // through a single pointer.
    for (int i = 0; i < mode_.count; ++i)
        channels_.write(mode_.first + i, planes[i].ptr<float>());
}

void HogFeatureExtractor::ExtractBlock(const cv::Mat& patch, cv::Mat& block) {
    compute(patch);
    for (int i = 0; i < mode_.count; ++i)
        channels_.write(mode_.first + i, block.ptr<float>() + i * channels_.cells().area());
}

void HogFeatureExtractor::compute(const cv::Mat& patch) {
    // A grey patch is used directly and leaves `grey_` alone.
    if (patch.channels() > 1) cv::cvtColor(patch, grey_, cv::COLOR_BGR2GRAY);
    channels_.compute(patch.channels() > 1 ? grey_ : patch, mode_.settings);
}

void FhogToMatList(std::vector<cv::Mat>& planes, const cv::Mat& image, int cellSize, int orientations,
                   int kept, float clip) {
    HistogramChannels channels;
    channels.compute(image, fhog(cellSize, orientations, clip));
    // Planes are added behind those already in the list. Their fresh memory holds arbitrary
    // values, but `write` sets every cell.
    for (int i = 0; i < planesToKeep(kept, orientations); ++i)
        channels.write(i, planes.emplace_back(channels.cells(), CV_32F).ptr<float>());
}

void FhogToMat(cv::Mat& row, const cv::Mat& image, int cellSize, int orientations, int kept, float clip) {
    HistogramChannels channels;
    channels.compute(image, fhog(cellSize, orientations, clip));
    const int cells = channels.cells().area();
    const int count = planesToKeep(kept, orientations);
    // The type has a channel for each plane, but the values aren't interleaved: with 100 cells,
    // plane 1 starts at float 100, so access by element would mix cells.
    row.create(1, cells, CV_32FC(count));
    for (int i = 0; i < count; ++i)
        channels.write(i, row.ptr<float>() + i * cells);
}

// The two matrices must not share memory, since each row is read again as the neighbour of the
// next.
void GradientMagnitudeMap(const cv::Mat& image, cv::Mat& magnitudes) {
    magnitudes.create(image.size(), CV_32F);
    RowGradients gradients;
    for (int row = 0; row < image.rows; ++row) {
        gradients.compute(image, row);
        cv::hal::magnitude32f(gradients.down.data(), gradients.along.data(), magnitudes.ptr<float>(row),
                              image.cols);
    }
}

}  // namespace vexa
