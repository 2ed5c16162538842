/*
 * Resamples an image at floating-point positions with bilinear weights. remapFinely() picks a
 * remapAs() by the source's type, which handles the rows in parallel and passes each position
 * through fixedPoint() to a Sampler. Bytes well inside the source are mixed by vector instructions
 * in mixBytes(); floats and pixels near an edge take the slower mixAnywhere(), which applies the
 * border mode.
 */
#include "panorama/geometry/fine_remap.h"

#include <algorithm>
#include <cstring>

#include <opencv2/core/hal/intrin.hpp>
#include <opencv2/imgproc.hpp>
#include <tbb/parallel_for.h>

namespace qorm::elasticflow {
namespace {

constexpr int kFractionBits = 8;
constexpr int kOnePixel = 1 << kFractionBits;
constexpr int kBytesAtOnce = 8;
constexpr float kFarAway = 32767;

/// In parts of a pixel. Positions far outside any frame, and those that are no number, are limited.
int fixedPoint(float position) {
    // The limit must stay the first argument of std::max: a comparison with NaN fails, so the
    // first one is returned and NaN becomes -32767. The limits also keep the product within an
    // int. A position of 2.5 gives 640.
    return cvRound(std::min(kFarAway, std::max(-kFarAway, position)) * kOnePixel);
}

/// Mixes two neighbouring pixels and the two below them, all channels at once. It reads kBytesAtOnce of each
/// row.
template <int Channels>
void mixBytes(const uchar* upper, const uchar* lower, int right, int down, uchar* pixel) {
    // The two row weights add up to 256, so a weighted sum is at most 255 * 256 = 65280 and
    // doesn't wrap in 16 bits.
    const auto weighted = [](const uchar* row, int weight) {
        return cv::v_mul_wrap(cv::v_load_expand(row), cv::v_setall_u16(static_cast<ushort>(weight)));
    };
    // Halved, since the dot product takes signed numbers.
    const cv::v_int16x8 columns = cv::v_reinterpret_as_s16(
        cv::v_shr<1>(cv::v_add_wrap(weighted(upper, kOnePixel - down), weighted(lower, down))));
    cv::v_int16x8 pairs, unused;
    // Puts each channel next to the same channel of the right neighbour, so that the dot product
    // weighs the two with the low and the high half of `weights`.
    cv::v_zip(columns, cv::v_rotate_right<Channels>(columns), pairs, unused);
    const cv::v_int16x8 weights =
        cv::v_reinterpret_as_s16(cv::v_setall_s32((right << 16) | (kOnePixel - right)));
    const cv::v_int32x4 sums = cv::v_dotprod(pairs, weights);
    // The weights make up 16 bits and the halving took one, so a rounding shift by 15 restores the
    // level: 255 everywhere gives 32640 * 256 >> 15 = 255.
    const cv::v_int16x8 means = cv::v_rshr_pack<2 * kFractionBits - 1>(sums, sums);
    const unsigned bytes = cv::v_reinterpret_as_u32(cv::v_pack_u(means, means)).get0();
    std::memcpy(pixel, &bytes, Channels);
}

template <class Sample, int Channels>
struct Sampler {
    using Pixel = cv::Vec<float, Channels>;

    const uchar* data;
    std::size_t step;
    cv::Size size;
    int borderMode;

    [[nodiscard]] const Sample* inside(int x, int y) const {
        return reinterpret_cast<const Sample*>(data + y * step) + x * Channels;
    }

    [[nodiscard]] Pixel anywhere(int x, int y) const {
        x = cv::borderInterpolate(x, size.width, borderMode);
        y = cv::borderInterpolate(y, size.height, borderMode);
        // borderInterpolate() returns -1 for a constant border, which reads as zero here.
        return x < 0 || y < 0 ? Pixel() : Pixel(cv::Vec<Sample, Channels>(inside(x, y)));
    }

    void read(int fixedX, int fixedY, Sample* pixel) const {
        // The shift rounds down for negative positions too: -0.25 pixel is -64, which gives x = -1
        // and right = 192.
        const int x = fixedX >> kFractionBits;
        const int y = fixedY >> kFractionBits;
        const int right = fixedX & (kOnePixel - 1);
        const int down = fixedY & (kOnePixel - 1);
        if constexpr (std::is_same_v<Sample, uchar>) {
            // The vector load takes 8 bytes from x on, which must not run past the row. With three
            // channels and a width of 100, x = 97 leaves 9 bytes and passes, while x = 98 leaves
            // 6. With at most four channels this also guarantees a right neighbour.
            if (x >= 0 && y >= 0 && y + 1 < size.height && (size.width - x) * Channels >= kBytesAtOnce)
                return mixBytes<Channels>(inside(x, y), inside(x, y + 1), right, down, pixel);
        }
        mixAnywhere(x, y, right, down, pixel);
    }

    void mixAnywhere(int x, int y, int right, int down, Sample* pixel) const {
        const auto mixRow = [&](int row) {
            return anywhere(x, row) * (kOnePixel - right) + anywhere(x + 1, row) * right;
        };
        const Pixel mean = (mixRow(y) * (kOnePixel - down) + mixRow(y + 1) * down) / (kOnePixel * kOnePixel);
        std::ranges::transform(mean.val, pixel, [](float value) { return cv::saturate_cast<Sample>(value); });
    }
};

template <class Sample, int Channels>
void remapAs(const cv::Mat& source, const RemapMaps& maps, int borderMode, cv::Mat& result) {
    result.create(maps.map_x.size(), source.type());
    tbb::parallel_for(0, result.rows, [&](int row) {
        const Sampler<Sample, Channels> sampler{source.data, source.step, source.size(), borderMode};
        const auto* xs = maps.map_x.ptr<float>(row);
        const auto* ys = maps.map_y.ptr<float>(row);
        auto* pixels = result.ptr<Sample>(row);
        for (int column = 0, width = result.cols; column < width; ++column)
            sampler.read(fixedPoint(xs[column]), fixedPoint(ys[column]), pixels + column * Channels);
    });
}

}  // namespace

void remapFinely(const cv::Mat& source, const RemapMaps& maps, int borderMode, cv::Mat& result) {
    // A side below the limit of fixedPoint() keeps limited positions outside the source, so they
    // still get the border.
    CV_Assert(!source.empty() && static_cast<float>(std::max(source.cols, source.rows)) < kFarAway);
    switch (source.type()) {
        case CV_8UC1:
            return remapAs<uchar, 1>(source, maps, borderMode, result);
        case CV_8UC2:
            return remapAs<uchar, 2>(source, maps, borderMode, result);
        case CV_8UC3:
            return remapAs<uchar, 3>(source, maps, borderMode, result);
        case CV_8UC4:
            return remapAs<uchar, 4>(source, maps, borderMode, result);
        case CV_32FC2:
            return remapAs<float, 2>(source, maps, borderMode, result);
        default:
            return cv::remap(source, result, maps.map_x, maps.map_y, cv::INTER_LINEAR, borderMode);
    }
}

}  // namespace qorm::elasticflow
