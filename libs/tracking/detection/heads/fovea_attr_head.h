#pragma once

#include "tracking/detection/heads/candidates.h"
#include "tracking/detection/heads/feature_levels.h"

namespace vexa::mmdet {

/// Each cell has class logits, the logarithms of its distances to a box's edges, and for each class the
/// logits of an attribute, which joins the label: "person(baby)".
class FoveaAttrHead final : public BaseHead {
public:
    explicit FoveaAttrHead(const MMDetectionConfig& config);

    bool GetDetections(const HeadOutputs& outputs, Detections& results, DecodeOptions options) override;

private:
    cv::Rect2d boxAt(const Place& place, const FeatureMaps& reg) const;
    void addAttribute(ObjectDetection& detection, const Cell& attributes) const;
    int attributeChannelsBefore(int classId) const;

    HeadParam head_;
    FeatureLevels levels_;
    std::vector<PriorPoint> centers_;
    Candidates candidates_;
};

}  // namespace vexa::mmdet
