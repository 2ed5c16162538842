#pragma once

#include <vector>

#include "tracking/matching/assignment.h"

namespace vexa {

/// Pairs as many as it can, like `HungarianAlgorithm`, but searches row by row, which decides between equally
/// good pairs.
class Munkres {
public:
    /// Returns the column of each row. Where nothing better is left, that can be one of infinite cost.
    [[nodiscard]] static std::vector<int> Solve(const CostMatrix& costs);
};

}  // namespace vexa
