/*
 * Computes the features from which the translation and the scale of a target are learned. A patch
 * becomes a list of planes, in the order of `spec_.kinds`, and a sample becomes one flat row of
 * floats. Both results are views of buffers in the object, which the next call of the same method
 * overwrites.
 */
#include "tracking/single/staple/feature_channels.h"

#include <opencv2/imgproc.hpp>

#include "tracking/single/kernels/colours.h"
#include "tracking/single/kernels/gradient_histograms.h"
#include "tracking/single/staple/colour_names.h"

namespace vot {
namespace {

constexpr int kOrientations = 9;
constexpr int kDirectionPlanes = 3 * kOrientations;
constexpr int kTexturePlanes = 4;
constexpr float kClip = 0.2f;

cv::Mat toGrey(const cv::Mat& image) {
    cv::Mat grey;
    cv::cvtColor(image, grey, cv::COLOR_BGR2GRAY);
    return grey;
}

cv::Mat greyCells(const cv::Mat& patch, int cellSize) {
    cv::Mat cells;
    // Shrinking to one pixel for each cell comes first, so only the small picture is converted.
    cv::resize(patch, cells, patch.size() / cellSize);
    vexa::centreBytes(toGrey(cells), cells);
    return cells;
}

}  // namespace

std::span<const cv::Mat> FeatureChannels::ofPatch(const cv::Mat& patch) {
    planes_.clear();
    for (const StapleFeatureSpec::Kind kind : spec_.kinds) {
        switch (kind) {
            case StapleFeatureSpec::Kind::Fhog:
                vexa::FhogToMatList(planes_, patch, cellSize_, kOrientations, kDirectionPlanes, kClip);
                break;
            case StapleFeatureSpec::Kind::Grey:
                planes_.push_back(greyCells(patch, cellSize_));
                break;
            case StapleFeatureSpec::Kind::ColourNames:
                ColourNamesFeature(planes_, patch, cellSize_, spec_.colour_names_path);
                break;
        }
    }
    return planes_;
}

cv::Size FeatureChannels::sampleSize(cv::Size model) const {
    // Fhog divides the sample into cells itself and so needs it at full size. The other kinds use
    // pixels as cells: a model of 32 by 64 with cells of 4 needs a sample of 8 by 16.
    return spec_.sample_kind == StapleFeatureSpec::SampleKind::Fhog ? model : model / spec_.sample_cell_size;
}

std::span<const float> FeatureChannels::ofSample(const cv::Mat& sample) {
    // Samples ask for 27 + 4 = 31 values, while patches ask for 27.
    if (spec_.sample_kind == StapleFeatureSpec::SampleKind::Fhog)
        vexa::FhogToMat(sampleFeatures_, sample, spec_.sample_cell_size, kOrientations,
                        kDirectionPlanes + kTexturePlanes, kClip);
    else
        vexa::centreBytes(spec_.sample_kind == StapleFeatureSpec::SampleKind::Grey ? toGrey(sample) : sample,
                          sampleFeatures_);
    // Counts floats, not pixels, since a colour sample has three for each pixel.
    return {sampleFeatures_.ptr<float>(), sampleFeatures_.total() * sampleFeatures_.channels()};
}

}  // namespace vot
