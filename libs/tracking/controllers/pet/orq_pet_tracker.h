#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "tracking/controllers/galleries/reidentified_target.h"
#include "tracking/controllers/pet/long_term_pet_tracker_config.h"
#include "tracking/controllers/plane_tracker.h"
#include "tracking/engine_factory.h"

namespace vexa {

/// Follows a pet by detections alone. As a rule its next place is the detection that overlaps the last one
/// best; every few updates, and while the pet is lost, the detections are compared with samples of its looks.
/// Frame indices are milliseconds, and the only target class is "pet".
class OrqPetTracker final : public PlaneTracker {
public:
    explicit OrqPetTracker(std::shared_ptr<TrackerAlgorithm> tracker,
                           const EngineFactory& engines = EngineFactory::real());

    /// There is no settings file. Returns 5.
    int SetParameter(const std::string& path, const std::string& modelDirectory) override;
    int SetParameterFromObject(const TrackerConfig& config) override;
    int Init(const cv::Mat& image, std::int64_t frameIndex, const cv::Rect2d& box,
             const std::string& targetClass) override;
    /// The box is only checked for having a size. Returns 0 while the pet is tracked, 3 while it is lost, and
    /// 2 once that lasts for more than `max_lost_recover_ms`.
    int Update(const cv::Mat& image, std::int64_t frameIndex, const cv::Rect2d& box) override;
    cv::Rect2d GetTrackedBox() const override { return pet_.box(); }

    /// See ReidentifiedTarget.
    void DumpSamples(const std::string& directory) { pet_.DumpSamples(directory); }

private:
    struct Engines {
        std::shared_ptr<Detector> pets;
        std::shared_ptr<Detector> lightPets;
        std::shared_ptr<RoiReID> looks;
        LongTermPetTrackerConfig madeFrom;
    };

    int loadEngines();
    void track(const cv::Mat& image);
    void identify(const cv::Mat& image);
    /// All pets in a square around the tracked one, `sides` times as long as its box, or in the whole image.
    std::vector<ObjectDetection> detect(const cv::Mat& image, std::optional<double> sides);

    std::shared_ptr<TrackerAlgorithm> tracker_;  ///< Kept, as by every controller, and never called.
    const EngineFactory& factory_;
    LongTermPetTrackerConfig config_;
    std::optional<Engines> engines_;  ///< Only if all of them are ready.
    ReidentifiedTarget pet_;
    int misses_ = 0;
    int looksAround_ = 0;  ///< How often it has looked around since `Init`.
};

}  // namespace vexa
