#pragma once

#include <chrono>
#include <memory>
#include <optional>

#include "tracking/controllers/plane_tracker.h"
#include "tracking/controllers/timelapse/target_looks.h"
#include "tracking/single/staple/staple_tracker.h"

namespace vexa {

/// Follows a thing of any class that mostly stays in its place, for as long as it looks like itself. While it
/// doesn't, the box is the one that `Update` gets. After four seconds of that the track is over, though each
/// further update still looks for the target. A frame's index is a time in milliseconds.
class LongtermTimelaspeTracker final : public PlaneTracker {
public:
    /// The controller has a visual tracker with settings of its own, so the given one is not used.
    explicit LongtermTimelaspeTracker(const std::shared_ptr<TrackerAlgorithm>& unused = nullptr);

    /// Shows as debug pictures what a target that doesn't look like itself is compared with.
    void ShowSamples(bool shows) { showsSamples_ = shows; }

    int Init(const cv::Mat& image, std::int64_t time, const cv::Rect2d& box,
             const std::string& targetClass) override;
    int Update(const cv::Mat& image, std::int64_t time, const cv::Rect2d& box) override;
    cv::Rect2d GetTrackedBox() const override { return box_; }

private:
    [[nodiscard]] bool isSampled() const;
    void takeSample();
    [[nodiscard]] int judge();
    [[nodiscard]] int recover();

    vot::StapleTrackerv2 tracker_;
    bool showsSamples_ = false;
    cv::Rect2d box_;
    std::optional<TargetLooks> looks_;  ///< Empty before the first `Init`.
    int frame_ = 0;                     ///< Counted from `Init`.
    std::chrono::milliseconds now_{};
    std::chrono::milliseconds lastGood_{};  ///< When the target looked right for the last time.
    bool isRecovering_ = false;
    bool isFinished_ = false;  ///< The present recovery lasts for too long.
    int attempts_ = 0;         ///< Of the present recovery.
};

}  // namespace vexa
