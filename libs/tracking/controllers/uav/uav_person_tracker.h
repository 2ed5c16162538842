#pragma once

#include <memory>
#include <optional>

#include "tracking/controllers/galleries/reidentified_target.h"
#include "tracking/controllers/plane_tracker.h"
#include "tracking/controllers/settings/tracker_config.h"
#include "tracking/controllers/uav/detection_history.h"
#include "tracking/engine_factory.h"

namespace vexa {

struct UavPersonTrackerConfig : TrackerConfig {
    [[nodiscard]] int GetTrackerType() const override { return 11; }

    std::string detector_model;
    int detector_model_id =
        0;  ///< Unless it is 0, the model's file is checked against this id. So is the next.
    EngineType detector_engine = EngineType::MNN;
    std::string reid_model;
    int reid_model_id = 0;
    std::string reid_task_type = "tiny";  ///< A key of `kModelSizes`.
    EngineType reid_engine = EngineType::MNN;
    int max_lost_recover_ms = 5000;
    int detect_interval = 5;  ///< Every so many updates the tracker looks at all people.
};

/// Follows a person who is seen from above, small and among others. The visual tracker moves the box; every
/// few updates all people are compared with samples of the person's looks, and if that doesn't tell, their
/// ways through the latest looks around may. Frame indices are milliseconds, and the only target class is
/// "person".
class UavPersonTracker final : public PlaneTracker {
public:
    explicit UavPersonTracker(std::shared_ptr<TrackerAlgorithm> tracker,
                              const EngineFactory& engines = EngineFactory::real());

    int SetParameter(const std::string& path, const std::string& modelDirectory) override;
    int SetParameterFromObject(const TrackerConfig& config) override;
    int Init(const cv::Mat& image, std::int64_t frameIndex, const cv::Rect2d& box,
             const std::string& targetClass) override;
    /// A box with a size takes the place of the tracked one. Returns 0 while the person is recognised, 3
    /// while they aren't, and 2 once that lasts for more than `max_lost_recover_ms`.
    int Update(const cv::Mat& image, std::int64_t frameIndex, const cv::Rect2d& box) override;
    cv::Rect2d GetTrackedBox() const override { return person_.box(); }

    /// See ReidentifiedTarget.
    void DumpSamples(const std::string& directory) { person_.DumpSamples(directory); }

private:
    struct Engines {
        std::shared_ptr<Detector> people;
        std::shared_ptr<RoiReID> looks;
        UavPersonTrackerConfig madeFrom;
    };

    int loadEngines(const char* detectorFailure);
    std::vector<ReIDCandidate> lookAround(const cv::Mat& image);
    void identify(const cv::Mat& image);
    [[nodiscard]] std::optional<std::size_t> findByHistory(const cv::Mat& image);

    const EngineFactory& factory_;
    UavPersonTrackerConfig config_;
    std::optional<Engines> engines_;  ///< Only if both are ready.
    ReidentifiedTarget person_;
    DetectionHistory history_;
};

}  // namespace vexa
