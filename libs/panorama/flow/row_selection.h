#pragma once

#include "panorama/flow/flow_level.h"
#include "panorama/flow/flow_settings.h"

namespace qorm::flow {

/// Remembers which rows of patches of the finest level have a motion that is hard to tell. Those rows are
/// searched with weights, and smoothed over time.
class RowSelection {
public:
    /// Rows whose textured patches weigh less than the threshold on average. Does nothing without weights.
    void markLowWeightRows(const FlowLevel& finest, float threshold);
    /// Rows whose gradients are on average more than `threshold` times as strong along x as along y.
    void markAnisotropicRows(const FlowLevel& finest, float threshold);
    /// Rows whose patches, but for those that are masked out, move less than the threshold sideways on
    /// average.
    void markLowMotionRows(const FlowLevel& finest, float threshold, const FlowSettings& settings);

    /// The rows that have any of the three marks.
    [[nodiscard]] RowFlags combineMedianRows(const FlowLevel& finest) const;
    /// Sets each level's weighted rows: those that lie over rows of low motion or low weight.
    void buildLevelRowMasks(FlowPyramid& pyramid) const;

    /// The means that markLowMotionRows found, with `keep_row_motion`.
    [[nodiscard]] const std::vector<float>& rowMotion() const { return rowMotion_; }

private:
    RowFlags lowWeightRows_;
    RowFlags anisotropicRows_;
    RowFlags lowMotionRows_;
    cv::Mat1b coverage_;  ///< For each patch, whether enough of it is valid to be counted.
    std::vector<float> rowMotion_;
};

}  // namespace qorm::flow
