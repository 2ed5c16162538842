#pragma once

#include <memory>

#include "tracking/controllers/plane_tracker.h"
#include "tracking/controllers/search_engines.h"
#include "tracking/engine_factory.h"
#include "tracking/recovery/distractor_tracker.h"

namespace vot {
class StapleTrackerv2;
}

namespace vexa {

class LongTermCFTracker;

/// Follows a person with the Staple tracker. At each interval a `DistractorTracker` says where the person
/// really is among those around. Targets of other classes are left to a `LongTermCFTracker`, whose sections
/// the settings file must then have too.
class StaplePersonTracker final : public PlaneTracker {
public:
    /// People can only be followed with a `vot::StapleTrackerv2`.
    explicit StaplePersonTracker(std::shared_ptr<TrackerAlgorithm> tracker,
                                 const EngineFactory& engines = EngineFactory::real());
    ~StaplePersonTracker() override;

    int SetParameter(const std::string& path, const std::string& modelDirectory) override;
    int Init(const cv::Mat& image, std::int64_t frameIndex, const cv::Rect2d& box,
             const std::string& targetClass) override;
    int Update(const cv::Mat& image, std::int64_t frameIndex, const cv::Rect2d& box) override;
    /// Changes with `Update` only.
    cv::Rect2d GetTrackedBox() const override;

private:
    [[nodiscard]] int initPerson(const cv::Mat& image, std::int64_t frameIndex, const cv::Rect2d& box);
    [[nodiscard]] int loadOtherTracker();
    /// Has the recovery confirm or correct the box.
    void correct(const cv::Mat& image, cv::Rect2d& box);

    const EngineFactory& factory_;
    std::shared_ptr<TrackerAlgorithm> tracker_;
    std::shared_ptr<vot::StapleTrackerv2> staple_;  ///< The same one; null if it is of another kind.

    SearchEngines engines_;
    int detectInterval_ = 4;
    int maxLostRecoverNum_ = 90;  ///< In frames.
    std::string settingsPath_;
    std::string modelDirectory_;

    std::unique_ptr<DistractorTracker> recovery_;  ///< There is one while a person is followed.
    DistractorTracker::State state_ = DistractorTracker::State::Confirmed;
    cv::Rect2d box_;
    int updates_ = 0;

    std::unique_ptr<LongTermCFTracker> otherTracker_;
    bool isPerson_ = true;
};

}  // namespace vexa
