#pragma once

#include <cstdint>
#include <map>
#include <set>

#include "tracking/crowds/people/mot_frame_tracker.h"
#include "tracking/motion/box_filter.h"

namespace vexa {

/// The head of one person.
class HeadInfo {
public:
    HeadInfo(const cv::Rect2d& head, float filterNoise);

    [[nodiscard]] const cv::Rect2d& Box() const { return box_; }
    [[nodiscard]] const cv::Rect2d& SmoothedBox() const { return smoothed_; }
    /// Whether it has been seen well lately. It takes a few poses to change.
    [[nodiscard]] bool IsReliable() const { return isReliable_; }
    /// Whether the person was away when he was last looked for.
    [[nodiscard]] bool IsLost() const { return isLost_; }
    /// Up to the latest frame in which heads were looked for.
    [[nodiscard]] std::int64_t FramesSinceMatch() const { return framesSinceMatch_; }

    /// The person's pose tells where it is.
    void Estimate(const cv::Rect2d& estimate, const cv::Rect2d& person);
    void SeePose(bool isReliable);
    /// The head was detected in this frame.
    void Match(const cv::Rect2d& detected, const cv::Rect2d& person, std::int64_t frame);
    void Miss(std::int64_t frame);
    void Coast() { filter_.Predict(); }
    /// The person is gone. If he comes back, his head may be anywhere.
    void Lose();
    /// The frames since a match are counted from this one on.
    void CountFrom(std::int64_t frame);

private:
    void measure(const cv::Rect2d& head, const cv::Rect2d& person);

    cv::Rect2d box_;
    AmbaGeneralKalFlt filter_;
    cv::Rect2d smoothed_;
    bool isLost_ = false;
    int doubt_ = 5;  ///< From 0 to 8. It grows with each pose that doesn't show the head.
    bool isReliable_ = true;
    std::int64_t lastMatchFrame_ = 0;
    std::int64_t framesSinceMatch_ = 0;
};

/// The heads of the people who are followed, by the ids of their tracks. A person has none until a pose has
/// told where it is.
class PersonHeads {
public:
    explicit PersonHeads(float filterNoise) : filterNoise_(filterNoise) {}

    /// Null if there is none.
    [[nodiscard]] const HeadInfo* Find(int personId) const;

    /// Takes everybody's latest place, and forgets the heads of those who aren't in the list.
    void UpdateFromPoses(const mot_frame::TrackList& people);
    /// Takes the heads that were detected in a frame. Frame numbers never go back.
    void UpdateFromDetections(const mot_frame::TrackList& inView, const std::vector<ObjectDetection>& heads,
                              std::int64_t frame);
    /// Looks closely for the head that was missed for longest, of the chosen people who stand alone and are
    /// seen well. The detector gets a square around it.
    void WatchHeadBoxDetections(const mot_frame::TrackList& inView, const std::set<int>& chosen,
                                const cv::Mat& image, Detector& detector, std::int64_t frame);
    /// Two people turned out to be one.
    void Merge(const mot_frame::MergedTrack& merged);

private:
    void updateFromPose(const mot_frame::TrackSeq& person);
    /// Null if nobody's head was missed.
    [[nodiscard]] const mot_frame::TrackSeq* mostMissed(const mot_frame::TrackList& inView,
                                                        const std::set<int>& chosen) const;

    float filterNoise_;
    std::map<int, HeadInfo> heads_;
};

}  // namespace vexa
