/*
 * Compares the solvers that pair rows with columns at the lowest cost. Random matrices go through
 * each of the optimal solvers, and their results are measured against lowestSum, a slow search
 * that is simple enough to check by reading. The other tests pin down what a sum can't show: which
 * of two equal answers is chosen, what happens to costs that are NaN or infinite, the greedy
 * order, and empty input.
 */
#include "tracking/matching/assignment.h"

#include <limits>
#include <random>

#include <gmock/gmock.h>

#include "tracking/matching/munkres.h"

using testing::ElementsAre;

namespace vexa {
namespace {

constexpr float kInfinity = std::numeric_limits<float>::infinity();
constexpr float kNan = std::numeric_limits<float>::quiet_NaN();
/// High enough for one more pair to be always worth its cost.
constexpr float kNoLimit = 1000;

/// Many costs are equal, and their sums are exact.
CostMatrix randomCosts(std::mt19937& random) {
    // One to seven rows and columns. The costs are eighths from 0 to 6.125, which a float holds
    // exactly, so the tests may compare sums with ASSERT_EQ. With 50 possible values, ties are
    // frequent.
    const std::size_t rows = 1 + random() % 7, columns = 1 + random() % 7;
    CostMatrix costs(rows, std::vector<float>(columns));
    for (std::vector<float>& row : costs)
        for (float& cost : row)
            cost = static_cast<float>(random() % 50) / 8;
    return costs;
}

/// The lowest sum over any pairs of their cost less the limit. It tries all, row by row and for each set of
/// columns.
float lowestSum(const CostMatrix& costs, float limit) {
    // sums[set] is the lowest sum that uses no column outside the set. It starts at 0 because
    // leaving all unpaired is allowed, so the last entry, with all columns, is the answer. The
    // cost matrix needs at least one row.
    std::vector<float> sums(1U << costs[0].size());
    for (const std::vector<float>& row : costs) {
        // Reading from the copy keeps a row from being paired twice. With one cost of 3, a limit
        // of 2 gives min(0, 3 - 2) = 0, so the pair is left out; a limit of 1000 gives -997, and
        // it is taken.
        const std::vector<float> before = sums;
        for (std::size_t set = 0; set < sums.size(); ++set)
            for (std::size_t column = 0; column < row.size(); ++column)
                if ((set >> column & 1) != 0)
                    sums[set] = std::min(sums[set], before[set ^ 1U << column] + row[column] - limit);
    }
    return sums.back();
}

/// The same for the given pairs; infinite if two of them share a column.
float sumOf(const CostMatrix& costs, float limit, const std::vector<int>& columnOfRow) {
    float sum = 0;
    std::vector<bool> taken(costs[0].size());
    for (std::size_t row = 0; row < costs.size(); ++row) {
        // at() throws if the solver returned fewer entries than rows, and the one on "taken"
        // throws for a column that doesn't exist. A negative column means that the row has no
        // partner.
        const int column = columnOfRow.at(row);
        if (column < 0) continue;
        if (taken.at(column)) return kInfinity;
        taken[column] = true;
        sum += costs[row][column] - limit;
    }
    return sum;
}

TEST(Assignment, EachSolverFindsTheLowestSum) {
    // The seed is fixed, so a failing round number leads to the same matrix in the next run.
    std::mt19937 random(1);
    for (int round = 0; round < 10000; ++round) {
        SCOPED_TRACE(round);
        const CostMatrix costs = randomCosts(random);
        std::vector<int> pairs;
        const float sum = HungarianAlgorithm::Solve(costs, pairs);
        ASSERT_EQ(sumOf(costs, 0, pairs), sum);
        // Seven pairs cost at most 42.875, far less than the 1000 that each pair saves. The lowest
        // sum therefore has as many pairs as fit, and the cheapest among those.
        ASSERT_EQ(sumOf(costs, kNoLimit, pairs), lowestSum(costs, kNoLimit));
        ASSERT_EQ(sumOf(costs, kNoLimit, Munkres::Solve(costs)), lowestSum(costs, kNoLimit));

        std::vector<int> rows, columns;
        // With a limit of 2, a pair that costs 1.5 lowers the sum by 0.5, and one that costs 3
        // would raise it by 1 and stays out. The returned sum is that of the costs alone, without
        // the limit.
        const float limitedSum = lapjv(costs, 2, rows, columns);
        ASSERT_EQ(sumOf(costs, 0, rows), limitedSum);
        ASSERT_EQ(sumOf(costs, 2, rows), lowestSum(costs, 2));
        for (std::size_t column = 0; column < columns.size(); ++column)
            ASSERT_TRUE(columns[column] < 0 || rows.at(columns[column]) == static_cast<int>(column));
    }
}

TEST(Assignment, EqualSumsAreDecidedByTheOrderOfTheSearch) {
    // Both ways to pair cost 1. A change to either search that swaps its answer is still optimal
    // and passes the random test, but fails here.
    const CostMatrix costs{{0, 1}, {0, 1}};
    std::vector<int> pairs;
    HungarianAlgorithm::Solve(costs, pairs);
    EXPECT_THAT(pairs, ElementsAre(1, 0));
    EXPECT_THAT(Munkres::Solve(costs), ElementsAre(0, 1));
}

TEST(Assignment, CostsThatAreNoNumbersComeLast) {
    std::vector<int> pairs, columns;
    for (const float strange : {kNan, kInfinity, -kInfinity}) {
        const CostMatrix costs{{strange, 3, strange}, {strange, 5, 2}, {strange, strange, strange}};
        // The third row has no usable cost but still gets the column that is left. It counts as 6,
        // one more than the highest real cost, 5. Even minus infinity isn't taken for cheap. lapjv
        // leaves that row unpaired instead.
        EXPECT_EQ(HungarianAlgorithm::Solve(costs, pairs), 3 + 2 + 6);
        EXPECT_THAT(pairs, ElementsAre(1, 2, 0));
        EXPECT_THAT(Munkres::Solve(costs), ElementsAre(1, 2, 0));
        EXPECT_EQ(lapjv(costs, 100, pairs, columns), 3 + 2);
        EXPECT_THAT(pairs, ElementsAre(1, 2, -1));
        EXPECT_THAT(columns, ElementsAre(-1, 0, 1));
    }
}

TEST(Assignment, GreedyTakesTheLowestFirst) {
    // The 1 is taken first, which leaves the second row only its 9, since infinity is never
    // chosen. The sum is 10 although 2 + 2 would do. Among the equal costs in the next matrix, the
    // earlier row wins.
    EXPECT_THAT(assignGreedily({{2, 1, kNan}, {9, 2, kInfinity}}), ElementsAre(1, 0));
    EXPECT_THAT(assignGreedily({{5, 3}, {3, 5}, {3, 3}}), ElementsAre(1, 0, -1));
    EXPECT_THAT(assignGreedily({{kInfinity, kInfinity}}), ElementsAre(-1));
}

TEST(Assignment, OfNothing) {
    // The old entries must be gone after each call, so the vectors start with a 5 that no solver
    // would return here. Rows without columns get -1, while no rows give an empty result.
    std::vector<int> pairs{5}, columns{5};
    EXPECT_EQ(HungarianAlgorithm::Solve({}, pairs), 0);
    EXPECT_THAT(pairs, ElementsAre());
    EXPECT_EQ(HungarianAlgorithm::Solve({{}, {}}, pairs), 0);
    EXPECT_THAT(pairs, ElementsAre(-1, -1));
    EXPECT_THAT(Munkres::Solve({{}, {}}), ElementsAre(-1, -1));
    EXPECT_THAT(assignGreedily({{}, {}}), ElementsAre(-1, -1));
    EXPECT_EQ(lapjv({}, 1, pairs, columns), 0);
    EXPECT_THAT(columns, ElementsAre());
}

}  // namespace
}  // namespace vexa
