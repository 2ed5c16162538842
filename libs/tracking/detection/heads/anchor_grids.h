#pragma once

#include "tracking/detection/heads/feature_levels.h"

namespace vexa::mmdet {

/// The anchors of a model that makes them from scales and ratios, and tells its boxes as deltas from them.
class AnchorGrids {
public:
    explicit AnchorGrids(const MMDetectionConfig& config);

    [[nodiscard]] const FeatureLevels& levels() const { return levels_; }
    [[nodiscard]] int anchorsPerCell() const { return anchorsPerCell_; }
    [[nodiscard]] const Anchor& anchorAt(const Place& place) const { return anchors_[place.index]; }
    [[nodiscard]] cv::Rect2d boxAt(const Place& place, const FeatureMaps& reg) const;

private:
    FeatureLevels levels_;
    int anchorsPerCell_;
    std::vector<float> means_;
    std::vector<float> stds_;
    std::vector<Anchor> anchors_;
};

}  // namespace vexa::mmdet
