/*
 * Keeps a histogram and a ring of recent bins for each cell, so that a running median needs no
 * sorting. For a flagged row, update puts each value in a bin, exchanges it for the oldest sample
 * once the window is full, and writes the median back. Other rows only lose samples. Rows run in
 * parallel, which works because each cell's state is touched by its own row alone.
 */
#include "panorama/flow/temporal_median_filter.h"

#include <cmath>

#include <tbb/parallel_for.h>

namespace qorm::flow {

TemporalMedianFilter::TemporalMedianFilter(int width, int height, float lowerBound, float binScale,
                                           int binCount, int windowLength)
    : lowerBound_(lowerBound),
      binScale_(binScale),
      binCount_(binCount),
      windowLength_(windowLength),
      cells_(static_cast<std::size_t>(width) * height),
      histograms_(cells_.size() * binCount),
      windows_(cells_.size() * windowLength) {}

void TemporalMedianFilter::update(float* values, int width, int height, int stride,
                                  const std::vector<bool>& rowFlags) {
    tbb::parallel_for(0, height, [&](int row) {
        // This index finds both the value and its history, so the constructor's width times height
        // must cover the plane with its stride.
        const std::size_t first = static_cast<std::size_t>(row) * stride;
        const bool hasNewValues = rowFlags[row];
        for (std::size_t index = first; index < first + width; ++index) {
            if (hasNewValues) {
                values[index] = filter(index, values[index]);
            } else {
                age(index);
            }
        }
    });
}

std::optional<int> TemporalMedianFilter::binOf(float value) const {
    const float bin = std::trunc((value - lowerBound_) * binScale_);
    // The range is checked before the cast, as converting a float that doesn't fit an int is
    // undefined. NaN fails the check as well.
    if (bin >= 0 && bin < static_cast<float>(binCount_)) return static_cast<int>(bin);
    return std::nullopt;
}

float TemporalMedianFilter::filter(std::size_t index, float value) {
    const std::optional<int> bin = binOf(value);
    if (!bin) return value;
    Cell& cell = cells_[index];
    const bool full = cell.samples == windowLength_;
    // The oldest sample goes first, since the new one takes its slot in the ring and the 8-bit
    // counts must not pass the window length.
    const int removedBin = full ? removeOldest(index) : 0;
    add(index, *bin);
    // Stored counts are used only if the window was full beforehand. After ageing they are out of
    // date, but the window is then not full, so a search renews them.
    if (!full || !keepMedian(cell, removedBin, *bin)) findMedian(index);
    return static_cast<float>(cell.medianBin) / binScale_ + lowerBound_;
}

void TemporalMedianFilter::age(std::size_t index) {
    const Cell& cell = cells_[index];
    // With a window of 10, 5 samples become 4, and 4 become none.
    const int kept = cell.samples < windowLength_ / 2 ? 0 : cell.samples - 1;
    while (cell.samples > kept)
        removeOldest(index);
}

void TemporalMedianFilter::add(std::size_t index, int bin) {
    Cell& cell = cells_[index];
    windows_[index * windowLength_ + (cell.oldest + cell.samples) % windowLength_] = bin;
    ++cell.samples;
    ++histograms_[index * binCount_ + bin];
}

int TemporalMedianFilter::removeOldest(std::size_t index) {
    Cell& cell = cells_[index];
    const int bin = windows_[index * windowLength_ + cell.oldest];
    cell.oldest = (cell.oldest + 1) % windowLength_;
    --cell.samples;
    --histograms_[index * binCount_ + bin];
    return bin;
}

void TemporalMedianFilter::findMedian(std::size_t index) {
    Cell& cell = cells_[index];
    const std::uint8_t* counts = &histograms_[index * binCount_];
    // Ranks the lower median: for the bins 2, 5, 7 and 9 it is 2, and the loop stops at bin 5 with
    // one sample below.
    const int half = (cell.samples + 1) / 2;
    int bin = 0, below = 0;
    while (below + counts[bin] < half)
        below += counts[bin++];
    cell.medianBin = bin;
    cell.belowCount = below;
    cell.throughCount = below + counts[bin];
}

bool TemporalMedianFilter::keepMedian(Cell& cell, int removedBin, int addedBin) {
    const int below = cell.belowCount + (addedBin < cell.medianBin) - (removedBin < cell.medianBin);
    const int through = cell.throughCount + (addedBin <= cell.medianBin) - (removedBin <= cell.medianBin);
    const int half = (cell.samples + 1) / 2;
    // With the bins 2, 5 and 7, exchanging 2 for 3 keeps the median at 5. Exchanging it for 9
    // leaves one sample up to bin 5 where two are needed, so findMedian must run.
    if (below >= half || through < half) return false;
    cell.belowCount = below;
    cell.throughCount = through;
    return true;
}

}  // namespace qorm::flow
