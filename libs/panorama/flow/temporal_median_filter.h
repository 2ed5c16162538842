#pragma once

#include <cstdint>
#include <optional>
#include <vector>

namespace qorm::flow {

/// Replaces each value of a plane by the lower median of that cell's values in the last frames, rounded to
/// the start of its bin. Values outside the bins pass as they are, and are not remembered.
class TemporalMedianFilter {
public:
    /// The bins begin at `lowerBound`, and there are `binScale` of them to a unit: downwards if it is
    /// negative. `windowLength` frames are remembered, 2 to 255.
    TemporalMedianFilter(int width, int height, float lowerBound, float binScale, int binCount,
                         int windowLength);

    /// Filters one frame in place. Rows without a flag have no new values: they stay untouched and forget
    /// their oldest sample, or all samples once less than half the window is left.
    void update(float* values, int width, int height, int stride, const std::vector<bool>& rowFlags);

private:
    struct Cell {
        std::int32_t medianBin = 0;
        std::uint8_t belowCount = 0;    ///< Samples in the bins below the median's.
        std::uint8_t throughCount = 0;  ///< The same with those in the median's bin.
        std::uint8_t oldest = 0;        ///< Where the window begins in its ring.
        std::uint8_t samples = 0;
    };

    [[nodiscard]] std::optional<int> binOf(float value) const;
    [[nodiscard]] float filter(std::size_t index, float value);
    void age(std::size_t index);
    void add(std::size_t index, int bin);
    int removeOldest(std::size_t index);
    void findMedian(std::size_t index);
    /// Follows the exchange of one sample without a search. False if the median has moved to another bin.
    [[nodiscard]] static bool keepMedian(Cell& cell, int removedBin, int addedBin);

    float lowerBound_;
    float binScale_;
    int binCount_;
    int windowLength_;
    std::vector<Cell> cells_;
    std::vector<std::uint8_t> histograms_;  ///< `binCount_` counts for each cell.
    std::vector<std::int32_t> windows_;     ///< A ring of `windowLength_` bins for each cell.
};

}  // namespace qorm::flow
