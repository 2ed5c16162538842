#pragma once

#include <array>
#include <cmath>
#include <cstddef>

#include "tracking/detection/feature_maps.h"

namespace vexa::mmdet {

/// One anchor of one cell of a feature level. Heads without anchors have one in each cell.
struct Place {
    int level;
    int cell;    ///< Counted row by row.
    int cells;   ///< Of the whole level.
    int anchor;  ///< Within the cell.
    int index;   ///< Among the anchors of all levels.
};

[[nodiscard]] inline float sigmoid(float logit) {
    return 1 / (1 + std::exp(-logit));
}

/// The channels of one cell of a map. Indices aren't checked: the map's shape is, once.
class Cell {
public:
    struct Best {
        int channel;
        float value;
    };

    Cell(const float* first, std::ptrdiff_t step) : first_(first), step_(step) {}
    Cell(const FeatureMaps& maps, const Place& place)
        : Cell(maps[place.level]->GetData() + place.cell, place.cells) {}

    [[nodiscard]] float operator[](int channel) const { return first_[channel * step_]; }
    /// The channels from this one on.
    [[nodiscard]] Cell from(int channel) const { return {first_ + channel * step_, step_}; }
    [[nodiscard]] std::array<float, 4> firstFour() const {
        return {(*this)[0], (*this)[1], (*this)[2], (*this)[3]};
    }

    /// Of the first `count` channels; the first of equal ones.
    [[nodiscard]] Best largest(int count) const {
        Best best{0, (*this)[0]};
        for (int channel = 1; channel < count; ++channel) {
            if ((*this)[channel] > best.value) best = {channel, (*this)[channel]};
        }
        return best;
    }

    /// The first channel whose sigmoid is that of the largest. Large logits that differ all give 1.
    [[nodiscard]] int firstAsProbableAs(Best best) const {
        const float probability = sigmoid(best.value);
        int channel = 0;
        while (channel < best.channel && sigmoid((*this)[channel]) != probability)
            ++channel;
        return channel;
    }

    /// The probability of one of the first `count` channels.
    [[nodiscard]] float softmax(int channel, int count) const {
        const float top = largest(count).value;
        float sum = 0;
        for (int each = 0; each < count; ++each)
            sum += std::exp((*this)[each] - top);
        return std::exp((*this)[channel] - top) / sum;
    }

private:
    const float* first_;
    std::ptrdiff_t step_;
};

}  // namespace vexa::mmdet
