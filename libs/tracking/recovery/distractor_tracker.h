#pragma once

#include <memory>
#include <vector>

#include <opencv2/core/mat.hpp>

#include "tracking/recovery/distractor_track.h"

namespace vexa {

class Detector;
class RoiReID;
struct ObjectDetection;

/// Tells a person from those who look alike and come close: it follows them all by detection, and where boxes
/// can't tell them apart, by their looks. It is updated at a lower rate than the visual tracker. One thread
/// at a time.
class DistractorTracker {
public:
    /// How many updates a person may go unseen before they are forgotten.
    struct LostLimits {
        int target = 0;
        int distractors = 0;
    };

    enum class State {
        Confirmed = 0,  ///< A visual tracker may start anew from the box.
        Doubtful = 1,   ///< Seen, but with a low score or with a sudden change of size.
        Unseen = 2,
        Lost = 3,  ///< Until the next `Init`.
    };

    DistractorTracker(std::shared_ptr<Detector> detector, std::shared_ptr<RoiReID> reid, LostLimits limits)
        : detector_(std::move(detector)), reid_(std::move(reid)), limits_(limits) {}

    /// The target becomes the person who overlaps the box best.
    void Init(const cv::Mat& image, const cv::Rect2d& box);
    /// `box` is where a visual tracker sees the target.
    void Update(const cv::Mat& image, const cv::Rect2d& box);
    /// `box` gets the target's place if it was seen in the last update, and otherwise stays as it was.
    State GetState(cv::Rect2d& box) const;

    /// For a debug picture. The target comes first and has the id 0, unless it is lost.
    [[nodiscard]] const std::vector<DistractorTrack>& tracks() const { return tracks_; }
    /// Whether people overlapped in the last update.
    [[nodiscard]] bool isCrowded() const { return isCrowded_; }

private:
    [[nodiscard]] bool hasTarget() const { return !tracks_.empty() && tracks_.front().id() == 0; }
    void startTrack(const ObjectDetection& person, const cv::Mat& feature);
    void moveTracks(const cv::Rect2d& targetBox);
    void dropLostTracks();
    /// Ends another track that has come to follow the target too.
    void mergeDuplicate();

    std::shared_ptr<Detector> detector_;
    std::shared_ptr<RoiReID> reid_;
    LostLimits limits_;

    std::vector<DistractorTrack> tracks_;
    int nextId_ = 0;
    bool isCrowded_ = false;
};

}  // namespace vexa
