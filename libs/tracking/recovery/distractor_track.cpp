/*
 * Keeps a short history of one person's boxes and scores, oldest first, and judges from it.
 * `Append` adds a guess and `Update` overwrites it, so an `Update` without its `Append` would
 * replace the previous entry.
 */
#include "tracking/recovery/distractor_track.h"

#include "tracking/geometry/box_measures.h"

namespace vexa {
namespace {

constexpr std::size_t kRemembered = 3;
constexpr double kExpectedScore = 0.5;
constexpr double kConfidentScore = 0.6;
constexpr double kGreatestAreaRatio = 2.5;

}  // namespace

DistractorTrack::DistractorTrack(int id, double score, const cv::Rect2d& box, cv::Mat feature)
    : id_(id), entries_{{.score = score, .box = box}}, feature_(std::move(feature)) {}

void DistractorTrack::Append(const cv::Rect2d& expectedBox) {
    if (entries_.size() == kRemembered) entries_.erase(entries_.begin());
    entries_.push_back({.score = kExpectedScore, .box = expectedBox});
    ++missedUpdates_;
}

void DistractorTrack::Update(double score, const cv::Rect2d& box) {
    entries_.back() = {.score = score, .box = box};
    missedUpdates_ = 0;
}

bool DistractorTrack::IsConfident() const {
    return entries_.size() < 2 || score() > kConfidentScore;
}

bool DistractorTrack::HasScaleJump() const {
    return entries_.size() > 1 &&
           util::BoxAreaRatio(box(), entries_[entries_.size() - 2].box) > kGreatestAreaRatio;
}

bool DistractorTrack::IsSameTrajectory(const DistractorTrack& other) const {
    if (entries_.size() < kRemembered || other.entries_.size() < kRemembered) return false;
    // A negative GIoU means the boxes are apart now, which outweighs any earlier closeness.
    if (util::BoxGIoU(box(), other.box()) < 0) return false;
    double giou = 0;
    double cover = 0;
    for (std::size_t index = 0; index < kRemembered; ++index) {
        // Entries are compared by position, which assumes that both tracks were appended to in the
        // same updates.
        giou += util::BoxGIoU(entries_[index].box, other.entries_[index].box) / kRemembered;
        cover += util::BoxMaxCoverRatio(entries_[index].box, other.entries_[index].box) / kRemembered;
    }
    // A mean GIoU of 0.35 suffices with a mean cover of 0.85, but not with 0.7.
    return giou > 0.4 || (giou > 0.3 && cover > 0.8);
}

}  // namespace vexa
