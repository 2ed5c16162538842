#pragma once

#include <algorithm>
#include <deque>
#include <vector>

#include <opencv2/core/types.hpp>

#include "tracking/matching/assignment.h"
#include "vision/common/log.h"

namespace vexa {

/// What the trackers of heads have in common. A track begins with a chain of detections: one in each of the
/// latest frames, each near the one before it, and none in the place of an older track.
///
/// A `Track` has an `id`, a `box` and a `lost_count`. In each frame it gets its detection by `Update`, or
/// hears by `Miss` that there was none.
template <class Track, class Detection>
class ChainTracker {
protected:
    struct Rules {
        double highest_cost;  ///< A track takes a detection only below this.
        int max_lost;         ///< It ends when it misses more frames in a row.
        int history_depth;    ///< How many frames before the latest one a chain goes back.
        double longest_step;  ///< Between neighbours in a chain.
        float min_start_score;
    };

    explicit ChainTracker(const Rules& rules) : rules_(rules) {}
    ~ChainTracker() = default;

    [[nodiscard]] virtual double costOf(const Track& track, const Detection& detection) const = 0;
    [[nodiscard]] virtual double stepBetween(const Detection& a, const Detection& b) const = 0;
    [[nodiscard]] virtual Track makeTrack(int id, const Detection& first) const = 0;

    void follow(const std::vector<Detection>& detections, int frame) {
        const std::vector<int> matches = match(detections);
        for (std::size_t i = 0; i < tracks_.size(); ++i)
            matches[i] >= 0 ? tracks_[i].Update(detections[matches[i]]) : tracks_[i].Miss();
        std::erase_if(tracks_, [&](const Track& track) { return hasEnded(track, frame); });

        std::vector<Detection> unmatched;
        for (int i = 0; i < std::ssize(detections); ++i)
            if (std::ranges::count(matches, i) == 0) unmatched.push_back(detections[i]);
        for (const Detection& detection : unmatched)
            if (detection.score >= rules_.min_start_score) startWith(detection, frame);
        history_.push_front(std::move(unmatched));
        if (std::ssize(history_) > rules_.history_depth) history_.pop_back();
    }

    void forget() {
        tracks_.clear();
        history_.clear();
    }

    std::vector<Track> tracks_;

private:
    [[nodiscard]] std::vector<int> match(const std::vector<Detection>& detections) const {
        const CostMatrix costs =
            costsOf(tracks_, detections,
                    [this](const auto& track, const auto& detection) { return costOf(track, detection); });
        std::vector<int> matches = assignGreedily(costs);
        for (std::size_t i = 0; i < matches.size(); ++i)
            if (matches[i] >= 0 && costs[i][matches[i]] >= rules_.highest_cost) matches[i] = -1;
        return matches;
    }

    [[nodiscard]] bool hasEnded(const Track& track, int frame) const {
        if (track.lost_count <= rules_.max_lost) return false;
        const cv::Rect2d& box = track.box;
        VEXA_LOG_TRACE("Sort Track Finish at Frame[%d], finish track id: %d, finish box= [%f, %f, %f, %f]",
                       frame, track.id, box.x, box.y, box.width, box.height);
        return true;
    }

    /// Does nothing unless the whole chain is there.
    void startWith(const Detection& latest, int frame) {
        std::vector<const Detection*> chain{&latest};
        for (const std::vector<Detection>& past : history_) {
            chain.push_back(nearest(past, *chain.back()));
            if (!chain.back()) return;
        }
        if (std::ssize(chain) <= rules_.history_depth) return;
        Track track = makeTrack(nextId_++, *chain.back());
        const cv::Rect2d& box = track.box;
        VEXA_LOG_TRACE("Amba Sequence init at Frame[%d], assign track id: %d, assign box = [%f, %f, %f, %f]",
                       frame - rules_.history_depth, track.id, box.x, box.y, box.width, box.height);
        for (std::size_t i = chain.size() - 1; i-- > 0;)
            track.Update(*chain[i]);
        tracks_.push_back(std::move(track));
    }

    /// Null if none is near enough.
    [[nodiscard]] const Detection* nearest(const std::vector<Detection>& candidates,
                                           const Detection& detection) const {
        const Detection* result = nullptr;
        double shortest = rules_.longest_step;
        for (const Detection& candidate : candidates) {
            const double step = stepBetween(detection, candidate);
            if (step > shortest || (result && step == shortest)) continue;
            shortest = step;
            result = &candidate;
        }
        return result;
    }

    Rules rules_;
    int nextId_ = 0;
    std::deque<std::vector<Detection>> history_;  ///< What belonged to no track, the latest frame first.
};

}  // namespace vexa
