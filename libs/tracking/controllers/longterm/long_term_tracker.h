#pragma once

#include <memory>

#include "tracking/controllers/plane_tracker.h"
#include "tracking/controllers/search_engines.h"
#include "tracking/engine_factory.h"
#include "tracking/recovery/failure_recovery.h"

namespace vexa {

class Settings;

struct LongTermTrackerParam {
    int max_unknown_try_num = 10;  ///< After so many failures in a row a target of no known class is lost.
    int detect_interval = 6;       ///< The detector checks every so many good frames.
    float valid_conf = 0.85f;      ///< The visual tracker's confidence must be above it.
};

/// Follows one thing with a visual tracker. While that is in doubt, a `FailureRecovery` looks for the target.
/// For the class "unknown" there is no detector: the visual tracker has to find it again by itself.
///
/// `Update` returns 0, 2 or 3 as `vexa::status` says, 1 after an error, and 5 to 7 if the visual tracker's
/// models are faulty.
class LongTermTracker : public PlaneTracker {
public:
    explicit LongTermTracker(std::shared_ptr<TrackerAlgorithm> tracker,
                             const EngineFactory& engines = EngineFactory::real())
        : tracker_(std::move(tracker)), engines_(engines) {}

    /// A target of a known class must be where the detector finds one.
    int Init(const cv::Mat& image, std::int64_t frameIndex, const cv::Rect2d& box,
             const std::string& targetClass) override;
    int Update(const cv::Mat& image, std::int64_t frameIndex, const cv::Rect2d& box) override;
    /// Changes with `Update` only.
    cv::Rect2d GetTrackedBox() const override { return box_; }

protected:
    /// What every long-term tracker is told.
    struct Search {
        SearchEngines::DetectorModel detector;
        SearchEngines::ReIDModel reid;
        LongTermTrackerParam param;
        FailureRecoveryParam recovery;
    };
    /// Reads two objects of a tracker's section and the section of the recovery.
    [[nodiscard]] static Search readSearch(const Settings& models, const Settings& param,
                                           const Settings& recovery);
    /// Ends the track: the engines may change, and only `Init` loads them.
    void searchAs(const Search& search);

    [[nodiscard]] virtual std::unique_ptr<FailureRecovery> makeRecovery() const;
    /// Lets the detector check a box that the visual tracker is sure of.
    virtual void RunDetectAssist(const cv::Mat& image, const cv::Rect2d& box);
    /// Comes after each update for the class "unknown". Returns 0, or a code that ends the update.
    [[nodiscard]] virtual int refreshTracker(const cv::Mat& /*image*/, float /*score*/, bool /*isInDoubt*/) {
        return status::kOk;
    }

    [[nodiscard]] bool isPerson() const;
    /// Searches from the next frame on for a person whom another one hides.
    void reportPersonOcclusion();
    /// Starts the visual tracker and the recovery anew. Returns 0, or 1 after an error line.
    [[nodiscard]] int Reinit(const cv::Mat& image, const TargetSighting& target);

    std::shared_ptr<TrackerAlgorithm> tracker_;
    SearchEngines engines_;
    LongTermTrackerParam param_;
    FailureRecoveryParam recoveryParam_;
    std::string targetClass_;
    std::unique_ptr<FailureRecovery> recovery_;  ///< There is one while a target is followed.

private:
    [[nodiscard]] bool InitWithDetections(const cv::Mat& image, TargetSighting& target) const;
    [[nodiscard]] int UpdateNoDetection(const cv::Mat& image, const cv::Rect2d& box);
    [[nodiscard]] int UpdateWithFailureRecovery(const cv::Mat& image, const cv::Rect2d& box);
    [[nodiscard]] int recover(const cv::Mat& image, TargetSighting& target);
    void assistAtInterval(const cv::Mat& image);

    cv::Rect2d box_;
    bool isLost_ = false;  ///< Then the visual tracker pauses.
    int failures_ = 0;
    int sinceAssist_ = 0;
};

}  // namespace vexa
