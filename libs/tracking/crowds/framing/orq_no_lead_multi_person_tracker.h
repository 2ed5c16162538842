#pragma once

#include <map>

#include "tracking/crowds/framing/group_tracker.h"
#include "tracking/crowds/framing/people_in_view.h"
#include "tracking/crowds/heads/orq_head_mot_wrapper.h"

namespace vexa {

/// Frames the heads of everybody in view. In every second frame it looks for people instead of heads, and
/// takes the heads from their poses.
class OrqNoLeadMultiPersonTracker final : public GroupTracker {
public:
    explicit OrqNoLeadMultiPersonTracker(PeopleInView& view);

    int Check(const cv::Mat& image, const cv::Rect2d& target, const std::string& targetClass) const override;
    int Start(std::int64_t frameIndex, const cv::Rect2d& target) override;
    void Follow(const cv::Mat& image, std::int64_t frameIndex) override;
    bool SeesTarget() const override { return !view_.tracked_boxes.empty(); }
    cv::Rect2d ComputeFramingBox(cv::Size frame) const override;
    bool UpdatePersonDetection(const cv::Mat& image, float minScore) override;
    bool UpdateHeadDetection(const cv::Mat& image, float minScore) override;

private:
    void UpdateVirtualHeadDetection(const cv::Mat& image);
    void UpdateTrackedBoxes();
    [[nodiscard]] bool IsConfirmedHeadTrack(const HeadTrackSequence& head) const;
    [[nodiscard]] std::vector<cv::Rect2d> knownHeads() const;

    PeopleInView& view_;
    OrqHeadMotWrapper heads_;
    std::map<int, int>
        hits_;  ///< Of each head that is followed, by its id. With enough of them it is framed.
    int frameCount_ = 0;
};

}  // namespace vexa
