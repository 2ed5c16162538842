#pragma once

#include "tracking/crowds/framing/group_tracker.h"
#include "tracking/crowds/framing/people_in_view.h"
#include "tracking/crowds/framing/person_heads.h"
#include "tracking/crowds/framing/selected_people.h"

namespace vexa {

/// Frames the heads of everybody who was ever chosen as the lead, with the present lead's away from the
/// edges. People get their ids while it follows: whoever isn't known yet can't become the lead.
class OrqLeadMultiPersonTracker final : public GroupTracker {
public:
    /// The wrapper is ready for its first `Update`.
    OrqLeadMultiPersonTracker(PeopleInView& view, OrqPersonMotWrapper people,
                              std::shared_ptr<Detector> lightHeadDetector);

    int Check(const cv::Mat& image, const cv::Rect2d& target, const std::string& targetClass) const override;
    int Start(std::int64_t frameIndex, const cv::Rect2d& target) override;
    void Follow(const cv::Mat& image, std::int64_t frameIndex) override;
    bool SeesTarget() const override;
    cv::Rect2d ComputeFramingBox(cv::Size frame) const override;
    bool UpdatePersonDetection(const cv::Mat& image, float minScore) override;
    bool UpdateHeadDetection(const cv::Mat& image, float minScore) override;

    /// Looks closely for the head that was missed for longest.
    void WatchHeadBoxDetections(const cv::Mat& image);

private:
    [[nodiscard]] int FindTargetTrackId(const cv::Rect2d& target) const;
    [[nodiscard]] bool isTimeForPeople(std::int64_t frameIndex) const;
    [[nodiscard]] bool isTimeToMerge(std::int64_t frameIndex) const;
    void MergeSameTrack();
    void UpdateTrackedBoxes();

    PeopleInView& view_;
    SelectedPeople people_;
    PersonHeads heads_;
    std::shared_ptr<Detector> lightHeadDetector_;
    int leadId_ = -1;

    std::int64_t frameCount_ = 0;  ///< Never goes back, unlike the next.
    std::int64_t framesSinceStart_ = 0;
    std::int64_t lastPersonUpdate_ = 0;  ///< A frame's index, like the next.
    std::int64_t lastMerge_ = 0;
};

}  // namespace vexa
