#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <initializer_list>
#include <tuple>

/// Short ways to write the long runs of a tuning table. A count that doesn't add up doesn't compile.
namespace qorm::isp::runs {

template <std::size_t kCount, class Value>
constexpr std::array<Value, kCount> times(const Value& value) {
    std::array<Value, kCount> run{};
    run.fill(value);
    return run;
}

template <class Value, std::size_t... kCounts>
constexpr auto joined(const std::array<Value, kCounts>&... parts) {
    std::array<Value, (kCounts + ...)> whole{};
    auto next = whole.begin();
    ((next = std::copy(parts.begin(), parts.end(), next)), ...);
    return whole;
}

template <class Value, std::size_t kRows, std::size_t kColumns>
constexpr auto flattened(const std::array<std::array<Value, kColumns>, kRows>& rows) {
    return std::apply([](const auto&... row) { return joined(row...); }, rows);
}

struct Knot {
    int index;
    int value;
};

/// Straight lines from knot to knot. The knots ascend from the first index to the last.
template <class Value, std::size_t kCount>
constexpr std::array<Value, kCount> through(std::initializer_list<Knot> knots) {
    std::array<Value, kCount> run{};
    for (const Knot *from = knots.begin(), *to = from + 1; to != knots.end(); ++from, ++to) {
        const int length = to->index - from->index;
        for (int step = 0; step <= length; ++step) {
            const int weighted = from->value * (length - step) + to->value * step;
            run[from->index + step] = static_cast<Value>((weighted + length / 2) / length);
        }
    }
    return run;
}

/// A hill on a plain: the product of two profiles in per cent, between the two heights.
template <std::size_t kSide>
constexpr auto hill(int plain, int peak, std::initializer_list<Knot> down,
                    std::initializer_list<Knot> across) {
    const auto rowShares = through<int, kSide>(down), columnShares = through<int, kSide>(across);
    std::array<std::array<std::uint8_t, kSide>, kSide> grid{};
    for (std::size_t row = 0; row < kSide; ++row) {
        for (std::size_t column = 0; column < kSide; ++column)
            grid[row][column] = plain + (peak - plain) * rowShares[row] * columnShares[column] / (100 * 100);
    }
    return grid;
}

}  // namespace qorm::isp::runs
