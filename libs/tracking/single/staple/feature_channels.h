/*
 * Describes which features a Staple tracker uses and declares the class that computes them, for
 * patches in planes and for samples in a flat row.
 */
#pragma once

#include <string>
#include <vector>

#include "tracking/single/staple_base.h"

namespace vot {

struct StapleFeatureSpec {
    enum class Kind { Fhog, Grey, ColourNames };
    enum class SampleKind { Fhog, Grey, Colour };

    // Their order is that of the planes. A kind that is listed twice is computed twice.
    std::vector<Kind> kinds{Kind::Grey, Kind::Fhog};
    std::string colour_names_path;
    SampleKind sample_kind = SampleKind::Fhog;
    // Applies to samples only; patches use the `cellSize` given to `FeatureChannels`.
    int sample_cell_size = 4;
};

/// What `StapleTrackerv2` learns of its target besides the colours.
class FeatureChannels : public vexa::StapleFeatures {
public:
    /// `cellSize` is that of the translation filter.
    FeatureChannels(StapleFeatureSpec spec, int cellSize) : spec_(std::move(spec)), cellSize_(cellSize) {}

    std::span<const cv::Mat> ofPatch(const cv::Mat& patch) override;
    cv::Size sampleSize(cv::Size model) const override;
    std::span<const float> ofSample(const cv::Mat& sample) override;

private:
    StapleFeatureSpec spec_;
    int cellSize_;
    // Kept as members because the returned spans point into them.
    std::vector<cv::Mat> planes_;
    cv::Mat sampleFeatures_;
};

}  // namespace vot
