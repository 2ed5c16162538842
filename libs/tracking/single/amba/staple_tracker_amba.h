#pragma once

#include "tracking/single/staple_base.h"

namespace vot_amba {

struct StapleTrackerAmbaParams : vexa::StapleBase::Settings {
    static constexpr int kGreyCells = 1;  ///< One grey value for each cell.
    static constexpr int kPixels = 2;     ///< The colours of each pixel.
    static constexpr int kSectors = 32;   ///< The edges of each cell, by eight directions.

    StapleTrackerAmbaParams() { scale->sampleCount = 32; }

    /// What the two filters learn. From 11 on the number is a mode of the HogFeatureExtractor.
    int translationFeatures = kGreyCells;
    int scaleFeatures = kPixels;
    int scaleCellSize = 1;  ///< The larger, the fewer pixels `kPixels` takes.
};

/// The Staple tracker for small processors: its features are few and cheap, and `Update` allocates nothing.
/// The confidence is the response's `apce`.
class StapleTrackerAmba : public vexa::StapleBase {
public:
    StapleTrackerAmba();
    explicit StapleTrackerAmba(const StapleTrackerAmbaParams& params);

    [[nodiscard]] int Update(const cv::Mat& image, const cv::Rect2d& box, cv::Rect2d& result,
                             float& confidence) override;
    [[nodiscard]] int CheckInput(const cv::Mat& image, const cv::Rect2d& box) const override;
};

/// Finds the place by grey values instead of edges.
class PersonTrackerLite : public StapleTrackerAmba {
public:
    PersonTrackerLite();
};

}  // namespace vot_amba
