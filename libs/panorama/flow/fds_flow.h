#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "panorama/flow/flow_level.h"
#include "panorama/flow/flow_settings.h"
#include "panorama/flow/row_selection.h"
#include "panorama/flow/temporal_median_filter.h"

namespace qorm::flow {

/// Dense optical flow by inverse search of patches, from a coarse copy of the images to a fine one. Unlike
/// OpenCV's it can leave out parts of the images, and has means to keep the flow of a video steady. Its
/// settings are its public members. One object serves one caller at a time.
class FDSFlow : public FlowSettings {
public:
    enum Preset { kFastest, kFast, kMedium };

    /// A number that is no Preset leaves the settings at their defaults.
    [[nodiscard]] static std::shared_ptr<FDSFlow> create(int preset);

    /// Finds for each pixel of `I0` the way to its place in `I1`. Both are CV_8UC1, continuous and of one
    /// size.
    /// - `flow` becomes CV_32FC2 of that size. If it is so already, it is also taken as a guess.
    /// - `masks`, if there are two, tell where each image is valid: not at 0, fully at 255.
    /// - Where `confidence`, a CV_8UC1 image of that size, is 0, the result stays near the guess.
    /// Images that are too small for `finest_scale` change that setting and `patch_size` for good. What is
    /// remembered of earlier frames is dropped when the size changes. Throws cv::Exception for unfit
    /// arguments.
    void calc(const cv::Mat& I0, const cv::Mat& I1, cv::Mat& flow, const std::vector<cv::Mat>& masks = {},
              const cv::Mat& confidence = {});

    /// How many patches fit across and down a level of the last call; returns `hs`. 0 if it had no such
    /// level.
    int getSparseGridSize(int level, int& ws, int& hs) const;

    /// The mean sideways motion of each row of patches of the finest level. It is found from the fourth call
    /// on, with `keep_row_motion` and either `use_weights` or `use_temporal_median`.
    void getRowMotion(std::vector<float>& list) const;

private:
    /// What the levels and the memory of earlier frames were made for.
    struct Shape {
        cv::Size input;
        int finest = 0, coarsest = 0, patchSize = 0, patchStride = 0;
        bool medianOnPatches = false;
        bool operator==(const Shape&) const = default;
    };

    void chooseLevels(cv::Size input);
    void forgetOtherShape(cv::Size input);
    void prepareWeightedRows();
    void computeLevel(FlowLevel& level, const std::vector<cv::Mat>& confidences);
    void smoothPatchesOverTime(FlowLevel& finest);
    void smoothPixelsOverTime(FlowLevel& finest);
    void applyTemporalMedian(cv::Mat1f& plane, const RowFlags& rows);
    void markLowMotion(int inputWidth);

    Shape shape_;
    FlowPyramid pyramid_;
    RowSelection rows_;
    cv::Mat previousFlow_;
    std::optional<TemporalMedianFilter> median_;
};

}  // namespace qorm::flow
