/*
 * Assigns detections to persons by cost and answers questions about the target, who is row 0.
 * `Match` fills the pairs that the queries read, and `ApplyFixedPairs` has to come before it, as
 * it works by rewriting the costs.
 */
#include "tracking/recovery/distractor_match.h"

#include <algorithm>
#include <utility>

#include "tracking/matching/munkres.h"

namespace vexa {

void DistractorMatch::Match(float costLimit) {
    const std::vector<int> assignment = Munkres::Solve(costs_);
    for (std::size_t person = 0; person < pairs_.size(); ++person) {
        const int detection = assignment[person];
        // A rejected pair keeps its detection, which is how `rejected` can still report it.
        pairs_[person] = {.detection = detection,
                          .isAccepted = detection >= 0 && costs_[person][detection] < costLimit};
    }
}

void DistractorMatch::ApplyFixedPairs(const DistractorMatch& fixed) {
    constexpr float kForbidden = std::numeric_limits<float>::infinity();
    // An infinite cost is below no limit, so `Match` can't accept it even if the solver has to
    // choose it.
    if (!fixed.matched()) std::ranges::fill(costs_.front(), kForbidden);
    for (std::size_t person = 0; person < costs_.size(); ++person) {
        const int detection = fixed.detectionOf(person);
        if (detection < 0) continue;
        // The whole column and row are closed first and the pair's own cell opened last; in
        // another order the 0 would be overwritten. Afterwards, choices report these costs instead
        // of the original ones.
        for (std::vector<float>& costs : costs_)
            costs[detection] = kForbidden;
        std::ranges::fill(costs_[person], kForbidden);
        costs_[person][detection] = 0;
    }
}

DistractorMatch::Choice DistractorMatch::matched() const {
    return choice(detectionOf(0));
}

DistractorMatch::Choice DistractorMatch::rejected() const {
    return pairs_.front().isAccepted ? Choice() : choice(pairs_.front().detection);
}

DistractorMatch::Choice DistractorMatch::nearest() const {
    Choice nearest;
    for (int detection = 0; std::cmp_less(detection, costs_.front().size()); ++detection) {
        // Skips the target's own detection even if it was rejected. Of equal costs the first wins,
        // and an infinite one is never chosen.
        if (detection != pairs_.front().detection && costs_.front()[detection] < nearest.cost)
            nearest = choice(detection);
    }
    return nearest;
}

bool DistractorMatch::HasFreeNearest() const {
    const Choice other = nearest();
    // The search covers rejected pairs too, so a detection that was refused for someone else isn't
    // free.
    return matched() && other && std::ranges::find(pairs_, other.detection, &Pair::detection) == pairs_.end();
}

int DistractorMatch::detectionOf(std::size_t person) const {
    return pairs_[person].isAccepted ? pairs_[person].detection : -1;
}

bool DistractorMatch::isMatched(int detection) const {
    return std::ranges::any_of(
        pairs_, [&](const Pair& pair) { return pair.isAccepted && pair.detection == detection; });
}

DistractorMatch::Choice DistractorMatch::choice(int detection) const {
    return detection < 0 ? Choice() : Choice{.detection = detection, .cost = costs_.front()[detection]};
}

}  // namespace vexa
