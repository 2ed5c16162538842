/*
 * Finds the cheapest pairs by starring zeros in a table that it lowers step by step. After the
 * optional reduction and the first stars, each missing star takes one search, which primes
 * uncovered zeros until it meets one in a row without a star. From there a chain of primes and
 * stars is swapped, which leaves one star more. Rows and columns share one description, so most
 * steps work in either direction over the same costs.
 */
#include "tracking/matching/starred_zeros.h"

#include <algorithm>
#include <limits>

namespace vexa {
namespace {

constexpr double kHighest = std::numeric_limits<double>::max();

/// The costs come in single precision, in which no smaller difference means anything.
bool isZero(double cost) {
    // Rounding can leave a value slightly below zero, which counts as a zero too.
    return cost < std::numeric_limits<float>::epsilon();
}

}  // namespace

// The next row is `columns` values further on in the costs, the next column just one.
StarredZeros::StarredZeros(int rows, int columns, std::vector<double> costs)
    : rows_(lines(rows, columns)), columns_(lines(columns, 1)), costs_(std::move(costs)), primeOfRow_(rows) {}

void StarredZeros::reduce(Order order) {
    const auto [lines, crossing] = view(order);
    for (int line = 0; line < lines.count; ++line) {
        double* costs = &costs_[line * lines.stride];
        double least = kHighest;
        for (int i = 0; i < crossing.count; ++i)
            least = std::min(least, costs[i * crossing.stride]);
        // A row of {4, 7, 6} becomes {0, 3, 2}.
        for (int i = 0; i < crossing.count; ++i)
            costs[i * crossing.stride] -= least;
    }
}

void StarredZeros::starFirst(Order order) {
    const auto [lines, crossing] = view(order);
    for (int line = 0; line < lines.count; ++line) {
        for (int i = 0; i < crossing.count; ++i) {
            // Only the crossing line is checked for a star, so this has to run before the table
            // has any.
            if (crossing.star[i] >= 0 || !isZero(costs_[line * lines.stride + i * crossing.stride])) continue;
            lines.star[line] = i;
            crossing.star[i] = line;
            break;
        }
    }
}

void StarredZeros::complete(Order order) {
    const auto stars = rows_.count - std::ranges::count(rows_.star, -1);
    // Each search adds exactly one star. A table of 3 rows and 5 columns with 2 stars needs one
    // more.
    for (auto missing = std::min(rows_.count, columns_.count) - stars; missing > 0; --missing)
        addStar(order);
}

void StarredZeros::addStar(Order order) {
    std::ranges::fill(rows_.covered, false);
    // A starred column is covered until its star's row is primed, so at first only zeros in
    // columns without a star are found.
    std::ranges::transform(columns_.star, columns_.covered.begin(), [](int star) { return star >= 0; });
    for (int next = 0;;) {
        const Cell cell = firstZeroOrLeast(order, next);
        if (!isZero(at(cell))) {
            // Stars and primes of this search have either their row or their column covered, not
            // both, so they keep their values. The least uncovered cost becomes zero, and the next
            // round finds a zero.
            lowerUncovered(at(cell));
            next = 0;
            continue;
        }
        primeOfRow_[cell.row] = cell.column;
        const int starred = rows_.star[cell.row];
        if (starred < 0) return starPrimes(cell.row);
        rows_.covered[cell.row] = true;
        // The star's column is open again, so the search can look for another place for the row
        // that holds it.
        columns_.covered[starred] = false;
        if (order == Order::ByColumns) next = cell.column + 1;
    }
}

StarredZeros::Cell StarredZeros::firstZeroOrLeast(Order order, int firstLine) {
    const auto [lines, crossing] = view(order);
    double least = kHighest;
    Cell place{};
    for (int i = 0; i < lines.count; ++i) {
        // `firstLine` can be one past the last line, which wraps to the first.
        const int line = (firstLine + i) % lines.count;
        if (lines.covered[line]) continue;
        const double* costs = &costs_[line * lines.stride];
        for (int j = 0; j < crossing.count; ++j) {
            const double cost = costs[j * crossing.stride];
            // A zero is never skipped as too dear, since a lower cost than it would already have
            // ended the search. Of equal costs the first stays.
            if (cost >= least || crossing.covered[j]) continue;
            least = cost;
            place = order == Order::ByRows ? Cell{line, j} : Cell{j, line};
            if (isZero(cost)) return place;
        }
    }
    return place;
}

// This adds to the covered rows and subtracts from the uncovered columns. Where both are covered
// the cost rises, where neither is it falls, and elsewhere it stays. `by` has to be a copy, as the
// cell it came from changes on the way.
void StarredZeros::lowerUncovered(double by) {
    for (int row = 0; row < rows_.count; ++row) {
        const double whereCovered = rows_.covered[row] ? by : 0;
        const double elsewhere = rows_.covered[row] ? 0 : -by;
        double* costs = &costs_[row * rows_.stride];
        for (int column = 0; column < columns_.count; ++column)
            costs[column] += columns_.covered[column] ? whereCovered : elsewhere;
    }
}

/// The star of the row's new column has to go, so its row needs its own prime in turn.
void StarredZeros::starPrimes(int row) {
    // If row 2 has its prime in column 0, which row 0 had starred, row 0 moves on to its own
    // prime. That one exists, because column 0 was only uncovered when row 0 was primed. A column
    // without a star returns -1 and ends the chain.
    while (row >= 0) {
        const int column = primeOfRow_[row];
        rows_.star[row] = column;
        row = std::exchange(columns_.star[column], row);
    }
}

}  // namespace vexa
