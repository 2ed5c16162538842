/*
 * Decides which row of a cost matrix goes with which column. Three of the solvers first replace
 * the costs that can't be used, then let `StarredZeros` find the cheapest pairs in a table of
 * doubles and read the column of each row from its stars. They differ in the table's shape and in
 * the order of the search, which settles ties. The fourth sorts the single cells and takes them
 * greedily.
 */
#include "tracking/matching/assignment.h"

#include <algorithm>
#include <cmath>
#include <tuple>

#include "tracking/matching/munkres.h"
#include "tracking/matching/starred_zeros.h"
#include "vision/common/log.h"

namespace vexa {
namespace {

using Order = StarredZeros::Order;

/// What isn't finite costs more than all that is.
CostMatrix onlyFinite(CostMatrix costs) {
    // Starting at -1 makes the replacement 0 if no cost is finite. Otherwise it is one more than
    // the highest: {2, inf, 5} becomes {2, 6, 5}.
    float highest = -1;
    for (const std::vector<float>& row : costs)
        for (const float cost : row)
            if (std::isfinite(cost)) highest = std::max(highest, cost);
    for (std::vector<float>& row : costs)
        std::ranges::replace_if(
            row, [](float cost) { return !std::isfinite(cost); }, highest + 1);
    return costs;
}

/// The rows one after the other. There can be more rows or columns than in the matrix; those cost nothing.
std::vector<double> table(const CostMatrix& costs, std::size_t rows, std::size_t columns) {
    std::vector<double> result(rows * columns);
    for (std::size_t i = 0; i < costs.size(); ++i)
        std::ranges::copy(costs[i], result.begin() + i * columns);
    return result;
}

std::vector<int> pairsByColumns(const CostMatrix& costs) {
    const std::size_t rows = costs.size(), columns = costs[0].size();
    StarredZeros zeros(rows, columns, table(costs, rows, columns));
    // Each line of the shorter side ends up with a star, so lowering a whole one changes every
    // full solution by the same amount. On the longer side some lines can stay without a star, and
    // lowering those by different amounts could change which pairs are best.
    const Order shorter = rows <= columns ? Order::ByRows : Order::ByColumns;
    zeros.reduce(shorter);
    zeros.starFirst(shorter);
    zeros.complete(Order::ByColumns);
    return zeros.columnOfRow();
}

float sumOfPairs(const CostMatrix& costs, const std::vector<int>& columnOfRow) {
    float sum = 0;
    for (std::size_t row = 0; row < costs.size(); ++row)
        if (columnOfRow[row] >= 0) sum += costs[row][columnOfRow[row]];
    return sum;
}

bool hasCells(const CostMatrix& costs) {
    return !costs.empty() && !costs[0].empty();
}

}  // namespace

float HungarianAlgorithm::Solve(const CostMatrix& costs, std::vector<int>& assignment) {
    assignment.assign(costs.size(), -1);
    if (!hasCells(costs)) return 0;
    for (const std::vector<float>& row : costs)
        for (const float cost : row)
            if (cost < 0)
                VEXA_LOG_W(
                    "HungarianAlgorithm::assignmentoptimal: all matrix elements have  to be non-negative");
    const CostMatrix finite = onlyFinite(costs);
    assignment = pairsByColumns(finite);
    // A pair without a finite cost stays in the assignment and adds its replacement to the sum:
    // {{1, inf}, {inf, inf}} gives the columns {0, 1} and 1 + 2 = 3.
    return sumOfPairs(finite, assignment);
}

float lapjv(const CostMatrix& costs, float costLimit, std::vector<int>& rowSolution,
            std::vector<int>& columnSolution) {
    rowSolution.assign(costs.size(), -1);
    columnSolution.assign(costs.empty() ? 0 : costs[0].size(), -1);
    if (!hasCells(costs)) return 0;
    const auto isTooHigh = [&](float cost) { return !std::isfinite(cost) || cost > costLimit; };
    // No pair gains more than one that costs the limit, so the dearer ones become like that.
    CostMatrix capped = costs;
    for (std::vector<float>& row : capped)
        std::ranges::replace_if(row, isTooHigh, costLimit);
    // With a limit of 5, {{0, 4}, {4, 9}} becomes {{0, 4}, {4, 5}}. The diagonal then costs 5 and
    // the other two pairs 8, so the diagonal wins.
    const std::vector<int> pairs = pairsByColumns(capped);
    for (std::size_t row = 0; row < costs.size(); ++row) {
        // The solver pairs as many as it can, so pairs that were capped are dropped here by their
        // true cost. One that costs exactly the limit stays. In the example row 1 keeps -1, and
        // the sum is 0.
        if (pairs[row] < 0 || isTooHigh(costs[row][pairs[row]])) continue;
        rowSolution[row] = pairs[row];
        columnSolution[pairs[row]] = static_cast<int>(row);
    }
    return sumOfPairs(costs, rowSolution);
}

std::vector<int> Munkres::Solve(const CostMatrix& costs) {
    if (!hasCells(costs)) return std::vector<int>(costs.size(), -1);
    const std::size_t rows = costs.size(), columns = costs[0].size(), size = std::max(rows, columns);
    // In a square table every row and column gets a star, so both may be reduced without changing
    // which pairs are best.
    StarredZeros zeros(size, size, table(onlyFinite(costs), size, size));
    // With more rows than columns, each row holds a zero from the padding, and reducing rows first
    // would do nothing to costs that aren't negative. So the side without padding in its lines
    // goes first.
    zeros.reduce(rows >= columns ? Order::ByColumns : Order::ByRows);
    zeros.reduce(rows >= columns ? Order::ByRows : Order::ByColumns);
    zeros.starFirst(Order::ByRows);
    zeros.complete(Order::ByRows);
    std::vector<int> result = zeros.columnOfRow();
    // The padding rows fall away, and a star in a padding column means that the row is left alone:
    // with 3 rows and 2 columns, the row that got column 2 ends with -1.
    result.resize(rows);
    std::ranges::replace_if(
        result, [&](int column) { return column >= std::ssize(costs[0]); }, -1);
    return result;
}

std::vector<int> assignGreedily(const CostMatrix& costs) {
    std::vector<std::tuple<float, std::size_t, std::size_t>> cells;
    for (std::size_t row = 0; row < costs.size(); ++row)
        for (std::size_t column = 0; column < costs[row].size(); ++column)
            if (std::isfinite(costs[row][column])) cells.emplace_back(costs[row][column], column, row);
    // NaN must be left out before this, as it would break the ordering that the sort relies on.
    std::ranges::sort(cells);
    std::vector<int> result(costs.size(), -1);
    std::vector<bool> taken(costs.empty() ? 0 : costs[0].size());
    // {{1, 2}, {1.5, 9}} gives the columns {0, 1} with a sum of 10, although 2 + 1.5 would be
    // less.
    for (const auto& [cost, column, row] : cells) {
        if (taken[column] || result[row] >= 0) continue;
        taken[column] = true;
        result[row] = static_cast<int>(column);
    }
    return result;
}

}  // namespace vexa
