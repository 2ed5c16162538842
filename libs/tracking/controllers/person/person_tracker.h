#pragma once

#include <memory>
#include <vector>

#include "tracking/controllers/plane_tracker.h"
#include "tracking/controllers/search_engines.h"
#include "tracking/controllers/settings/tracker_config.h"
#include "tracking/engine_factory.h"
#include "tracking/reid/remembered_looks.h"

namespace vexa {

struct ObjectDetection;

struct DetectPersonTrackerConfig : TrackerConfig {
    int GetTrackerType() const override { return 4; }

    std::string detector_model;
    int detector_check_engine = 0;  ///< This and the next are ids against which a model's file is checked.
    int roi_reid_check_engine = 0;  ///< 0 is for no check.
    EngineType detector_engine = EngineType::MNN;
    std::string roi_reid;
    std::string roi_reid_task_type = "tiny";  ///< Or "full".
    EngineType roi_reid_engine = EngineType::MNN;
    int max_unknown_try_num = 4;  ///< After so many failures in a row the person is lost.
};

/// Corrects the boxes of a caller who follows one person by other means: it moves each onto the person whom
/// the detector finds there. If there are several, their looks decide.
class PersonTrackerv2 final : public PlaneTracker {
public:
    explicit PersonTrackerv2(std::shared_ptr<TrackerAlgorithm> tracker,
                             const EngineFactory& engines = EngineFactory::real())
        : tracker_(std::move(tracker)), engines_(engines) {}

    int SetParameter(const std::string& path, const std::string& modelDirectory) override;
    int SetParameterFromObject(const TrackerConfig& config) override;
    /// Refuses every class but "person".
    int Init(const cv::Mat& image, std::int64_t frameIndex, const cv::Rect2d& box,
             const std::string& targetClass) override;
    /// `box` is where the caller sees the person.
    int Update(const cv::Mat& image, std::int64_t frameIndex, const cv::Rect2d& box) override;
    /// The caller's box as long as nobody is found there.
    cv::Rect2d GetTrackedBox() const override { return box_; }

private:
    /// The people in the search region.
    [[nodiscard]] std::vector<ObjectDetection> Detect(const cv::Mat& image);
    [[nodiscard]] bool TrackMatching(const cv::Mat& image, const std::vector<ObjectDetection>& people);
    [[nodiscard]] bool matchByLooks(const cv::Mat& image, const std::vector<ObjectDetection>& people);
    /// Remembers the person in the tracked box, and where to search next.
    void confirm(const cv::Mat& image);

    std::shared_ptr<TrackerAlgorithm> tracker_;  ///< Kept, as by every controller, and never called.
    SearchEngines engines_;
    int maxUnknownTryNum_ = 4;

    bool isInitialised_ = false;
    cv::Rect2d box_;
    RememberedLooks looks_;
    int failures_ = 0;
    cv::Rect searchRegion_;
    cv::Mat searchedImage_;  ///< The last image, black outside `shownRegion_`.
    cv::Rect shownRegion_;
};

}  // namespace vexa
