/*
 * Prices how well two heads fit and pairs them, dropping pairs that cost too much.
 */
#include "tracking/crowds/framing/head_pairing.h"

namespace vexa {
namespace {

constexpr double kHighestCost = 5;
constexpr float kTooMuch = 3 - 1e-6f;
constexpr double kSomeOverlap = 0.1;
constexpr double kMostlyCovered = 0.7;

}  // namespace

// An IoU above 0.1 is enough: 0.2 alone costs 2.8. Full cover without overlap costs 3, which
// `pairHeads` rejects.
double headCost(double iou, double cover) {
    return kHighestCost - iou - (iou > kSomeOverlap ? 2 : 0) - (cover > kMostlyCovered ? cover + 1 : 0);
}

std::vector<int> pairHeads(const CostMatrix& costs) {
    std::vector<int> columns;
    HungarianAlgorithm::Solve(costs, columns);
    for (std::size_t row = 0; row < columns.size(); ++row)
        if (columns[row] >= 0 && costs[row][columns[row]] >= kTooMuch) columns[row] = -1;
    return columns;
}

}  // namespace vexa
