#pragma once

#include <limits>
#include <vector>

#include "tracking/matching/assignment.h"

namespace vexa {

/// Which person of a `DistractorTracker` is which detection. The first person is the target.
class DistractorMatch {
public:
    struct Choice {
        int detection = -1;
        float cost = std::numeric_limits<float>::infinity();

        explicit operator bool() const { return detection >= 0; }
    };

    /// A row for each person, with the cost of each detection. There is at least one person.
    explicit DistractorMatch(CostMatrix costs) : costs_(std::move(costs)), pairs_(costs_.size()) {}

    /// Pairs as many as it can at the lowest sum of costs. What costs the limit or more is then rejected.
    void Match(float costLimit);
    /// Gives the target another detection, whatever it costs.
    void Accept(int detection) { pairs_.front() = {.detection = detection, .isAccepted = true}; }
    /// Makes the next `Match` keep the pairs of another one, and leave the target alone if that has none for
    /// it. The other one may know fewer detections.
    void ApplyFixedPairs(const DistractorMatch& fixed);

    /// What the target has got, if anything, and what was rejected for it.
    [[nodiscard]] Choice matched() const;
    [[nodiscard]] Choice rejected() const;
    /// The cheapest of all other detections for the target.
    [[nodiscard]] Choice nearest() const;
    /// Whether the target has a detection, and the cheapest of the others is paired with nobody.
    [[nodiscard]] bool HasFreeNearest() const;

    /// -1 if the person has none.
    [[nodiscard]] int detectionOf(std::size_t person) const;
    [[nodiscard]] bool isMatched(int detection) const;

private:
    struct Pair {
        int detection = -1;
        bool isAccepted = false;
    };

    [[nodiscard]] Choice choice(int detection) const;

    CostMatrix costs_;
    std::vector<Pair> pairs_;
};

}  // namespace vexa
