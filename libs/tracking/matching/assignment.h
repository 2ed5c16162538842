#pragma once

#include <vector>

/// Which detection continues which track. Rows are tracks, columns are detections, and -1 stands for one that
/// is left alone.
namespace vexa {

/// All rows are as long as the first.
using CostMatrix = std::vector<std::vector<float>>;

/// `cost` is called with each track and each detection.
template <class Tracks, class Detections, class Cost>
[[nodiscard]] CostMatrix costsOf(const Tracks& tracks, const Detections& detections, Cost cost) {
    CostMatrix costs(tracks.size());
    for (std::size_t row = 0; row < tracks.size(); ++row)
        for (const auto& detection : detections)
            costs[row].push_back(static_cast<float>(cost(tracks[row], detection)));
    return costs;
}

/// Pairs as many as it can, with the lowest sum of costs. A cost that isn't finite counts as higher than all
/// others.
class HungarianAlgorithm {
public:
    /// `assignment` gets the column of each row. Returns the sum of the pairs' costs. A negative cost is
    /// taken as it is, with a warning.
    static float Solve(const CostMatrix& costs, std::vector<int>& assignment);
};

/// Pairs only what costs at most `costLimit`, which is finite. Each pair gains what it costs less than that,
/// and the pairs are those that gain most together. Returns the sum of their costs.
float lapjv(const CostMatrix& costs, float costLimit, std::vector<int>& rowSolution,
            std::vector<int>& columnSolution);

/// Pairs what costs least of all, then what costs least of the other rows and columns, and so on, even where
/// another choice has a lower sum. Of equal costs it takes the first column's, and in that the first row's.
/// Costs that aren't finite are never paired. Returns the column of each row.
[[nodiscard]] std::vector<int> assignGreedily(const CostMatrix& costs);

}  // namespace vexa
