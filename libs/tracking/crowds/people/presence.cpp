#include "tracking/crowds/people/presence.h"

#include <algorithm>

#include "tracking/geometry/box_measures.h"

namespace vexa::mot_frame {
namespace {

constexpr std::size_t kMostRuns = 64;
/// Boxes of one person in neighbouring frames overlap more than this.
constexpr double kJumpIoU = 0.1;

}  // namespace

void Presence::Add(int frame, const cv::Rect2d& box) {
    if (frame > LastFrame() + 1) {
        runs_.push_back({frame, frame, box, box});
        joinOldest();
    } else {
        runs_.back().last = frame;
        runs_.back().lastBox = box;
    }
}

void Presence::Absorb(const Presence& other) {
    std::vector<Run> all;
    std::ranges::merge(runs_, other.runs_, std::back_inserter(all), {}, &Run::first, &Run::first);
    runs_.clear();
    for (const Run& run : all) {
        if (runs_.empty() || run.first > LastFrame() + 1) {
            runs_.push_back(run);
        } else if (run.last > LastFrame()) {
            runs_.back().last = run.last;
            runs_.back().lastBox = run.lastBox;
        }
    }
    joinOldest();
}

bool Presence::Complements(const Presence& other) const {
    return std::ranges::none_of(runs_, [&](const Run& mine) {
        return std::ranges::any_of(other.runs_, [&](const Run& theirs) {
            const bool together = mine.first <= theirs.last && theirs.first <= mine.last;
            return together || jumps(mine, theirs) || jumps(theirs, mine);
        });
    });
}

bool Presence::jumps(const Run& earlier, const Run& later) {
    return earlier.last + 1 == later.first && util::BoxIoU(earlier.lastBox, later.firstBox) <= kJumpIoU;
}

/// The gap between two joined runs counts as presence, so that two people who were seen together are never
/// taken for one.
void Presence::joinOldest() {
    while (runs_.size() > kMostRuns) {
        runs_[1].first = runs_[0].first;
        runs_[1].firstBox = runs_[0].firstBox;
        runs_.erase(runs_.begin());
    }
}

}  // namespace vexa::mot_frame
