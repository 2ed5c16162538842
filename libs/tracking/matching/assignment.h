#pragma once

#include <vector>

/// Which detection continues which track: the pairs with the lowest sum of costs. Rows are tracks, columns
/// are detections, and -1 stands for one that is left alone. A cost that is no number counts as the highest
/// one there is.
namespace vexa {

/// All rows are as long as the first.
using CostMatrix = std::vector<std::vector<float>>;

/// Pairs as many as it can. Costs can't be negative.
class HungarianAlgorithm {
public:
    /// `assignment` gets the column of each row. Returns the sum of the pairs' costs.
    static float Solve(const CostMatrix& costs, std::vector<int>& assignment);
};

/// Pairs only what costs at most `costLimit`. Returns the sum of the pairs' costs.
float lapjv(const CostMatrix& costs, float costLimit, std::vector<int>& rowSolution,
            std::vector<int>& columnSolution);

}  // namespace vexa
