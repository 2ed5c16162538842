#pragma once

#include <optional>

#include "tracking/detection/heads/anchor_grids.h"
#include "tracking/detection/heads/base_head.h"

namespace vexa::mmdet {

/// Each anchor has class scores and four deltas. Classes are suppressed and limited one by one.
class AnchorHead final : public BaseHead {
public:
    explicit AnchorHead(const MMDetectionConfig& config);

    bool GetBboxes(const HeadOutputs& outputs, bool do_nms, std::vector<ClassCandidates>& classes) override;

private:
    /// The best class beside the background and its probability, if that is above the threshold.
    std::optional<Cell::Best> classify(const Cell& logits) const;
    void suppress(ClassCandidates& candidates, std::size_t classId) const;

    DetectorConfig settings_;
    bool useSigmoid_;
    bool backgroundFirst_;
    int channelsPerAnchor_;
    float logitThreshold_;  ///< Spares the sigmoid of all anchors that see nothing.
    AnchorGrids anchors_;
};

}  // namespace vexa::mmdet
