#pragma once

#include <vector>

#include <opencv2/core/mat.hpp>

namespace vexa {

/// One person over the last updates of a `DistractorTracker`, which come in two steps: `Append`, and `Update`
/// if a detection was that person.
class DistractorTrack {
public:
    /// `feature` tells the person's looks; it is empty if they are unknown.
    DistractorTrack(int id, double score, const cv::Rect2d& box, cv::Mat feature);

    [[nodiscard]] int id() const { return id_; }
    [[nodiscard]] const cv::Rect2d& box() const { return entries_.back().box; }
    [[nodiscard]] double score() const { return entries_.back().score; }
    [[nodiscard]] const cv::Mat& feature() const { return feature_; }
    /// How many updates ago the person was last seen.
    [[nodiscard]] int missedUpdates() const { return missedUpdates_; }

    /// Begins an update with the place where the person should be.
    void Append(const cv::Rect2d& expectedBox);
    /// Puts the detection in the place of what was expected.
    void Update(double score, const cv::Rect2d& box);

    /// Whether the score is high, or the track has just begun.
    [[nodiscard]] bool IsConfident() const;
    /// Whether the last two boxes differ much in size.
    [[nodiscard]] bool HasScaleJump() const;
    /// Whether both have kept together over three updates, as two tracks of one person do.
    [[nodiscard]] bool IsSameTrajectory(const DistractorTrack& other) const;

private:
    struct Entry {
        double score = 0;
        cv::Rect2d box;
    };

    int id_;
    std::vector<Entry> entries_;  ///< Of the last three updates.
    int missedUpdates_ = 0;
    cv::Mat feature_;
};

}  // namespace vexa
