#pragma once

#include <memory>
#include <vector>

#include "tracking/controllers/plane_tracker.h"
#include "tracking/crowds/framing/people_in_view.h"
#include "tracking/engine_factory.h"
#include "tracking/motion/box_filter.h"

namespace vexa {

class GroupTracker;
class OrqLeadMultiPersonTracker;

/// Frames a group of people: everybody in view, or those around one whom the caller has chosen. Its tracked
/// box holds the heads of all who are framed, and may reach beyond the image. While nobody is framed it is
/// the middle of the image.
///
/// `Update` returns `status::kTargetMissing` while nobody is in view, or not the lead, and
/// `status::kTargetLost` after `max_lost_frames`. When he comes back it returns 0 again.
class OrqMultiPersonTracker final : public PlaneTracker {
public:
    explicit OrqMultiPersonTracker(const EngineFactory& engines = EngineFactory::real());
    ~OrqMultiPersonTracker() override;

    /// Settings files aren't supported.
    int SetParameter(const std::string& path, const std::string& modelDirectory) override;
    /// Loads the networks of an `OrqMultiPersonTrackerConfig`, and forgets everybody. If one can't be loaded,
    /// it returns that network's status and stays as it was.
    int SetParameterFromObject(const TrackerConfig& config) override;

    /// Follows a lead from the next frame on, or nobody in particular, as it does at first.
    void SetLeadMode(bool on) { followsLead_ = on; }

    /// The class is "person". The box only counts with a lead: he is who covers most of it. People become
    /// known in the course of updates, so before them it returns `status::kTargetLost`, and nobody is the
    /// lead.
    int Init(const cv::Mat& image, std::int64_t frameIndex, const cv::Rect2d& box,
             const std::string& targetClass) override;
    int Update(const cv::Mat& image, std::int64_t frameIndex, const cv::Rect2d& box) override;
    cv::Rect2d GetTrackedBox() const override { return box_; }
    /// The boxes of the latest frame.
    [[nodiscard]] std::vector<TrackedBox> GetTrackedBoxes() const;

    /// Moves out the latest detections, after looking for new ones in the image if `detect` says so. False,
    /// with `found` as it was, if that fails.
    [[nodiscard]] bool GetPersonDetection(const cv::Mat& image, std::vector<ObjectDetection>& found,
                                          bool detect);
    [[nodiscard]] bool GetHeadDetection(const cv::Mat& image, std::vector<ObjectDetection>& found,
                                        bool detect);

    /// For a caller with time to spare after an update: looks closely for the head of a lead that was missed
    /// for longest.
    void WatchHeadBoxDetections(const cv::Mat& image);

private:
    /// If not, the log says so.
    [[nodiscard]] bool isReady() const;
    [[nodiscard]] GroupTracker& active() const;
    [[nodiscard]] cv::Rect2d SmoothResultBox(const cv::Rect2d& box);

    const EngineFactory& engines_;
    std::unique_ptr<PeopleInView> view_;  ///< Null until the networks are loaded, like the next two.
    std::unique_ptr<OrqLeadMultiPersonTracker> lead_;
    std::unique_ptr<GroupTracker> everybody_;
    bool followsLead_ = false;

    AmbaGeneralKalFlt smoother_;
    cv::Rect2d box_;
    std::int64_t lastSeen_ = 0;  ///< A frame's index.
};

}  // namespace vexa
