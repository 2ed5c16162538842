#pragma once

#include "tracking/matching/assignment.h"

namespace vexa {

/// What it costs to take one head for another, from 0 to 5, by their IoU and by how much of the one lies
/// where the other may be. The less of both, the more.
[[nodiscard]] double headCost(double iou, double cover);

/// As many pairs as possible with the lowest sum, less those of heads that have too little in common. The
/// result is the column of each row, or -1.
[[nodiscard]] std::vector<int> pairHeads(const CostMatrix& costs);

}  // namespace vexa
