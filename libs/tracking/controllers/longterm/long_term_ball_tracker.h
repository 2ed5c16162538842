#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "tracking/controllers/plane_tracker.h"
#include "tracking/controllers/settings/tracker_config.h"
#include "tracking/engine_factory.h"
#include "tracking/single/tracker_param.h"

namespace vexa {

struct ObjectDetection;

struct LongTermBallTrackerConfig : TrackerConfig {
    int GetTrackerType() const override { return 7; }

    std::string detector_model;
    EngineType detector_engine = EngineType::MNN;
    int detector_model_id = 0;  ///< The model's file is checked against it unless it is 0.
    TrackerParam::SiamRpn siamrpn;
    int max_unknown_try_num = 10;  ///< After so many unsure frames in a row the ball is lost.
    float valid_conf = 0.85f;      ///< From this confidence on the visual tracker is sure.
    float det_score_thr = 0.55f;
};

/// Follows one ball. Whenever the visual tracker is unsure, it looks for a detection with the ball's colours.
/// `Update` returns the codes of `LongTermTracker`.
class LongTermBallTracker final : public PlaneTracker {
public:
    explicit LongTermBallTracker(std::shared_ptr<TrackerAlgorithm> tracker,
                                 const EngineFactory& engines = EngineFactory::real())
        : tracker_(std::move(tracker)), engines_(engines) {}

    int SetParameter(const std::string& path, const std::string& modelDirectory) override;
    int SetParameterFromObject(const TrackerConfig& config) override;
    /// Refuses every class but "ball".
    int Init(const cv::Mat& image, std::int64_t frameIndex, const cv::Rect2d& box,
             const std::string& targetClass) override;
    int Update(const cv::Mat& image, std::int64_t frameIndex, const cv::Rect2d& box) override;
    /// Changes with `Update` only.
    cv::Rect2d GetTrackedBox() const override { return box_; }

private:
    /// Forgets the ball when the settings change. Only `Init` can start again then.
    void stop();
    [[nodiscard]] int loadDetector();
    /// Looks for the ball by detection when the tracked box has become doubtful.
    [[nodiscard]] std::optional<cv::Rect2d> ReInitFromLowConf(const cv::Mat& image);

    std::shared_ptr<TrackerAlgorithm> tracker_;
    const EngineFactory& engines_;
    LongTermBallTrackerConfig config_;
    std::shared_ptr<Detector> detector_;

    cv::Mat hues_;  ///< The ball's. Empty while none is followed.
    cv::Rect2d box_;
    int unsureFrames_ = 0;
};

}  // namespace vexa
