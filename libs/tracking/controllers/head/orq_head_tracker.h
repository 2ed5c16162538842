#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "tracking/controllers/galleries/reidentified_target.h"
#include "tracking/controllers/head/head_follower.h"
#include "tracking/controllers/head/orq_head_tracker_config.h"
#include "tracking/controllers/plane_tracker.h"
#include "tracking/engine_factory.h"

namespace vexa {

/// Follows a person and, with them, their head. The visual tracker moves the person's box; every few updates
/// all people are compared with samples of the person's looks, which may put the box right. Frame indices are
/// milliseconds, and the only target class is "person".
class OrqHeadTracker : public PlaneTracker {
public:
    explicit OrqHeadTracker(std::shared_ptr<TrackerAlgorithm> tracker,
                            const EngineFactory& engines = EngineFactory::real());

    int SetParameter(const std::string& path, const std::string& modelDirectory) override;
    int SetParameterFromObject(const TrackerConfig& config) override;
    int Init(const cv::Mat& image, std::int64_t frameIndex, const cv::Rect2d& box,
             const std::string& targetClass) override;
    /// The box is only checked for having a size. Returns 0 while the person is recognised, 3 while they
    /// aren't, and 2 once that lasts for more than `max_lost_recover_ms`.
    int Update(const cv::Mat& image, std::int64_t frameIndex, const cv::Rect2d& box) override;
    /// The person.
    cv::Rect2d GetTrackedBox() const override { return person_.box(); }

    /// The head, for a view: a smoothed box, which moves along with the person while the head isn't found.
    [[nodiscard]] cv::Rect2d GetHeadBox() const { return head_.box(); }
    /// The head, for steering a camera: it leaves out what is too far from where the head should be.
    [[nodiscard]] cv::Rect2d GetSteeringBox() const { return head_.plausibleBox(); }
    /// Whether the last update has recognised the person, so far as it looked at all.
    [[nodiscard]] bool isPersonHeld() const { return person_.isTrusted(); }
    /// Whether the last update has found no head, which leaves its box unsteady.
    [[nodiscard]] bool isHeadMissing() const { return head_.isMissing(); }

private:
    struct Engines {
        std::shared_ptr<Detector> people;
        std::shared_ptr<RoiReID> looks;
        std::shared_ptr<Detector> heads;
        OrqHeadTrackerConfig madeFrom;
    };

    int loadEngines();
    void identify(const cv::Mat& image);
    std::vector<ObjectDetection> detectPeople(const cv::Mat& image);

    const EngineFactory& factory_;
    OrqHeadTrackerConfig config_;
    std::optional<Engines> engines_;  ///< Only if all of them are ready.
    ReidentifiedTarget person_;
    HeadFollower head_;
    bool isAmongOthers_ = false;
};

/// The same under an id of its own, for another visual tracker.
class OrqAutoCaptureTracker final : public OrqHeadTracker {
public:
    using OrqHeadTracker::OrqHeadTracker;
};

}  // namespace vexa
