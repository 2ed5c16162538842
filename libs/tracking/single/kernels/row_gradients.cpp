/*
 * Computes the differences between neighbouring pixels for one row, reusing its two buffers from
 * row to row.
 */
#include "tracking/single/kernels/row_gradients.h"

#include <algorithm>

namespace vexa {

void RowGradients::compute(const cv::Mat& image, int row) {
    const int channels = image.channels();
    const int length = image.cols * channels;
    down.resize(length);
    along.resize(length);

    const int above = std::max(row - 1, 0);
    const int below = std::min(row + 1, image.rows - 1);
    // Inside, the neighbours are two rows apart, at the border one. In an image of one row both
    // are that row, and the result is 0.
    const float downFactor = below - above == 2 ? 0.5f : 1;
    const auto* before = image.ptr<float>(above);
    const auto* here = image.ptr<float>(row);
    const auto* after = image.ptr<float>(below);
    float* downwards = down.data();
    float* sideways = along.data();
    for (int i = 0; i < length; ++i)
        downwards[i] = (after[i] - before[i]) * downFactor;
    // Neighbours of the same channel are `channels` elements apart. The first and last pixels lack
    // one and follow below.
    for (int i = channels; i < length - channels; ++i)
        sideways[i] = (here[i + channels] - here[i - channels]) * 0.5f;
    for (int first = 0; first < channels; ++first) {
        const int last = length - channels + first;
        // In a single column `last` equals `first`, which gives 0.
        sideways[first] = here[std::min(first + channels, last)] - here[first];
        sideways[last] = here[last] - here[std::max(last - channels, first)];
    }
}

}  // namespace vexa
