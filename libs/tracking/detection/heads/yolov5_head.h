#pragma once

#include "tracking/detection/heads/candidates.h"
#include "tracking/detection/heads/feature_levels.h"

namespace vexa::mmdet {

/// Each anchor has class scores, an objectness and four box terms, all of which the model has activated.
class YOLOv5Head final : public BaseHead {
public:
    explicit YOLOv5Head(const MMDetectionConfig& config);

    bool GetDetections(const HeadOutputs& outputs, Detections& results, DecodeOptions options) override;

private:
    cv::Rect2d boxAt(const Place& place, const FeatureMaps& reg, bool wraps) const;

    int classes_;
    std::vector<float> strides_;
    FeatureLevels levels_;
    int anchorsPerCell_;
    std::vector<Anchor> anchors_;
    Candidates candidates_;
};

}  // namespace vexa::mmdet
