/*
 * Blurs an image by summing three rows into columns, then three neighbouring columns for each
 * output byte. This takes fewer additions than summing nine pixels each time.
 */
#include "vision/frames/smoothen.h"

#include <algorithm>
#include <cstdint>
#include <vector>

#include <opencv2/core.hpp>

namespace vexa {

void smoothen(const cv::Mat& image, cv::Mat& smoothed) {
    smoothed.create(image.size(), image.type());
    const int pixel = image.channels();
    const int length = image.cols * pixel;
    const auto mirrored = [](int index, int count) {
        return cv::borderInterpolate(index, count, cv::BORDER_REFLECT_101);
    };
    std::vector<std::uint16_t> memory(length + 2 * pixel);
    std::uint16_t* const columns =
        memory.data() + pixel;  // Sums of three rows, with a pixel more at each end.

    for (int y = 0; y < image.rows; ++y) {
        const std::uint8_t* const above = image.ptr(mirrored(y - 1, image.rows));
        const std::uint8_t* const row = image.ptr(y);
        const std::uint8_t* const below = image.ptr(mirrored(y + 1, image.rows));
        for (int x = 0; x < length; ++x)
            columns[x] = above[x] + row[x] + below[x];
        // The edge pixel itself isn't repeated: with five columns, index -1 takes column 1 and
        // index 5 takes column 3.
        std::copy_n(columns + mirrored(-1, image.cols) * pixel, pixel, columns - pixel);
        std::copy_n(columns + mirrored(image.cols, image.cols) * pixel, pixel, columns + length);

        std::uint8_t* const out = smoothed.ptr(y);
        for (int x = 0; x < length; ++x) {
            // The largest sum is 9 * 255 + 4 = 2299, which fits 16 bits. A sum of 4 gives 8 / 9 =
            // 0, and one of 5 gives 9 / 9 = 1.
            const std::uint16_t sum =
                columns[x - pixel] + columns[x] + columns[x + pixel] + 4;  // 4 rounds it.
            out[x] = sum / 9;
        }
    }
}

}  // namespace vexa
