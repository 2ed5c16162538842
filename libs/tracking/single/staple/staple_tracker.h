#pragma once

#include "tracking/single/staple/feature_channels.h"
#include "tracking/single/staple/score_history.h"

namespace vot {

struct StapleTrackerv2Params : vexa::StapleBase::Settings {
    StapleFeatureSpec feature;
};

/// Follows a target by its edges and its colours, and learns both as it goes. It needs no network. The
/// confidence is the response's `apce`.
class StapleTrackerv2 : public vexa::StapleBase {
public:
    explicit StapleTrackerv2(const StapleTrackerv2Params& params = {});

    int Init(const cv::Mat& image, const cv::Rect2d& box) override;
    int Update(const cv::Mat& image, const cv::Rect2d& box, cv::Rect2d& result, float& confidence) override;

    /// `Update` in two halves, for a controller that decides itself when to learn.
    [[nodiscard]] int Track(const cv::Mat& image, const cv::Rect2d& box, cv::Rect2d& result,
                            float& confidence);
    void UpdateModel(const cv::Mat& image) { learn(image); }
    void SetUpdateMode(StapleScoreHistory::Mode mode) { history_.mode = mode; }

    /// What was learned last, of the target and some of its surroundings. Its size doesn't change until the
    /// next `Init`, however large the target becomes.
    [[nodiscard]] cv::Size GetTemplateSize() const;
    void GetTemplatePatch(cv::Mat& patch) const;

protected:
    int CheckInput(const cv::Mat& image, const cv::Rect2d& box) const override;
    /// Refuses a box that is too thin to learn the target's colours from.
    int checkShape(const cv::Rect2d& box) const override;

private:
    StapleScoreHistory history_;
};

}  // namespace vot
