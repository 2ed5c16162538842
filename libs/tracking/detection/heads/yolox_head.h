#pragma once

#include "tracking/detection/heads/candidates.h"
#include "tracking/detection/heads/feature_levels.h"

namespace vexa::mmdet {

/// Each cell has class logits, an objectness logit, and a box's middle and size relative to its own.
class YOLOXHead final : public BaseHead {
public:
    explicit YOLOXHead(const MMDetectionConfig& config);
    /// One of the heads of a model with several. Among classes whose sigmoids are equal it takes the first,
    /// where a single head takes the one with the largest logit.
    YOLOXHead(const MMDetectionConfig& config, int head);

    bool GetDetections(const HeadOutputs& outputs, Detections& results, DecodeOptions options) override;

private:
    YOLOXHead(const MMDetectionConfig& config, const HeadParam& head, const DetectorConfig& settings,
              const Names& labels);

    cv::Rect2d boxAt(const Place& place, const FeatureMaps& reg) const;

    int classes_;
    bool comparesProbabilities_ = false;
    FeatureLevels levels_;
    std::vector<PriorPoint> priors_;
    Candidates candidates_;
};

/// Several YOLOX heads over one network. A head without settings of its own has the configuration's.
class MultiYOLOXHead final : public BaseHead {
public:
    explicit MultiYOLOXHead(const MMDetectionConfig& config);

    bool GetMultiHeadBboxes(const HeadOutputs& outputs, int head, Detections& results, bool do_nms) override;

private:
    std::vector<YOLOXHead> heads_;
};

}  // namespace vexa::mmdet
