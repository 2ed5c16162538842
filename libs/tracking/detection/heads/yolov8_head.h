#pragma once

#include "tracking/detection/heads/candidates.h"
#include "tracking/detection/heads/feature_levels.h"

namespace vexa::mmdet {

/// Each cell has class logits and its distances, in strides, to the left, top, right and bottom of a box.
class YOLOv8Head : public BaseHead {
public:
    explicit YOLOv8Head(const MMDetectionConfig& config) : YOLOv8Head(config, false) {}

    bool GetDetections(const HeadOutputs& outputs, Detections& results, DecodeOptions options) override;

protected:
    /// With `columnsFirst` the dimensions of the box maps are columns, distances, rows.
    YOLOv8Head(const MMDetectionConfig& config, bool columnsFirst);

    /// Fills `candidates_`. False for outputs that don't fit.
    [[nodiscard]] bool collect(const HeadOutputs& outputs, DecodeOptions options);
    [[nodiscard]] cv::Rect2f boxAt(const Place& place, const FeatureMaps& reg) const;
    /// How far a box is moved to the right, so that in a frame that wraps it begins inside.
    [[nodiscard]] float wrapShift(const cv::Rect2f& box, DecodeOptions options) const;

    FeatureLevels levels_;
    std::vector<PriorPoint> priors_;
    Candidates candidates_;
    int classes_;

private:
    Cell distancesAt(const Place& place, const FeatureMaps& reg) const;

    bool columnsFirst_;
};

/// Also takes the classes 4 and 5 for two readings of one thing, of which only the better may stay.
class YOLOv11Head final : public YOLOv8Head {
public:
    explicit YOLOv11Head(const MMDetectionConfig& config) : YOLOv8Head(config) {}

    bool GetDetections(const HeadOutputs& outputs, Detections& results, DecodeOptions options) override;

private:
    /// `kept` is in the order of falling scores, and stays so.
    void SuppressPairedClasses(std::vector<int>& kept) const;
};

/// Each cell also has x, y and a visibility logit for each key point. They are decoded with `do_nms` only.
class YOLOv8KptHead final : public YOLOv8Head {
public:
    YOLOv8KptHead(const MMDetectionConfig& config, bool kpt_variant) : YOLOv8Head(config, kpt_variant) {}

    bool GetDetections(const HeadOutputs& outputs, Detections& results, DecodeOptions options) override;
};

}  // namespace vexa::mmdet
