#pragma once

#include "tracking/detection/heads/anchor_grids.h"
#include "tracking/detection/heads/candidates.h"

namespace vexa::mmdet {

/// Each anchor has two logits, face and background, four deltas and the face's landmarks.
class RetinaFaceHead final : public BaseHead {
public:
    explicit RetinaFaceHead(const MMDetectionConfig& config);

    bool GetDetections(const HeadOutputs& outputs, Detections& results, DecodeOptions options) override;

private:
    std::vector<cv::Point2f> landmarksAt(const Place& place, const FeatureMaps& maps) const;

    float threshold_;
    int landmarks_;
    float landmarkStd_;
    AnchorGrids anchors_;
    Candidates candidates_;
};

}  // namespace vexa::mmdet
