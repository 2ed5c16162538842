/*
 * Turns packed YUV444, or 4:2:0 luma with paired or separate chroma, into packed RGB of three or
 * four channels. A selector returns the function bound to one matrix and range; it sets up one
 * RgbWriter, which holds the destination, and hands it source rows from forEachRow's threads. A
 * 4:2:0 chroma sample is repeated over its 2 by 2 pixels, without interpolation. In each row the
 * vector path takes the whole blocks and writePixel the rest, to the same bytes.
 */
#include "image/cv/color_kernels.h"
#include "image/cv/kernel_tools.h"

namespace qorm {
namespace {

using Byte = std::uint8_t;

/// Writes the rows of one image: the start of each by the vector path, the rest pixel by pixel.
class RgbWriter {
public:
    RgbWriter(const YUVtoRGBCoeffs& coeffs, int width, Byte* dst, int step, RgbLayout layout)
        : coeffs_(coeffs), layout_(layout), width_(width), vector_(width), dst_(dst), step_(step) {}

    void writeRow(int row, const Byte* yuv) const {
        Byte* rgb = rowOf(dst_, step_, row);
        if (vector_.width > 0) vector_.rows->yuv444ToRgb(coeffs_, layout_, vector_.width, yuv, rgb);
        for (int x = vector_.width; x < width_; ++x)
            writePixel(rgb, x, yuv[3 * x], yuv[3 * x + 1], yuv[3 * x + 2]);
    }

    /// Writes an even row and the one below it.
    void writeRowPair(int row, const Byte* y, int y_step, ChromaRow<const Byte> chroma) const {
        // `y` is the start of the whole plane, while `chroma` is already the row that both lines
        // share.
        const LumaToRgb upper{rowOf(y, y_step, row), rowOf(dst_, step_, row)};
        // The row below must exist in both images, so the height must be even.
        const LumaToRgb lower{upper.y + y_step, upper.rgb + step_};
        if (vector_.width > 0)
            vector_.rows->yuv420ToRgb(coeffs_, layout_, vector_.width, chroma, upper, lower);
        for (int x = vector_.width; x < width_; ++x) {
            // Pixels 48 and 49 both take chroma sample 24, which lies at index 48 among pairs and
            // at 24 in a plane.
            const int u = chroma.u[x / 2 * chroma.step];
            const int v = chroma.v[x / 2 * chroma.step];
            writePixel(upper.rgb, x, upper.y[x], u, v);
            writePixel(lower.rgb, x, lower.y[x], u, v);
        }
    }

private:
    void writePixel(Byte* row, int x, int y, int u, int v) const {
        // Luma under the offset counts as black: with an offset of 16, y = 10 gives 0, not -6. The
        // vector path's saturating subtraction does the same.
        const int luma = coeffs_.ky * std::max(y - coeffs_.y_offset, 0);
        u -= kNeutralChroma;
        v -= kNeutralChroma;
        Byte* pixel = row + x * layout_.channels;
        // Each colour is rounded once, after its terms are added: 0.4 + 0.4 rounds to 1, but its
        // parts to 0. Some YUV triples lie outside RGB, hence the clamping.
        pixel[layout_.redIndex()] = saturated(rounded(luma + coeffs_.rv * v));
        pixel[1] = saturated(rounded(luma + coeffs_.gu * u + coeffs_.gv * v));
        pixel[layout_.blue_index] = saturated(rounded(luma + coeffs_.bu * u));
        // The source has no alpha, so a fourth channel is made opaque.
        if (layout_.channels == 4) pixel[3] = 255;
    }

    // The vector path takes a `ky` of kOne for the full range and skips the offset, so
    // coefficients with that `ky` need a `y_offset` of 0.
    YUVtoRGBCoeffs coeffs_;
    RgbLayout layout_;
    int width_;
    VectorPath vector_;
    // Const methods write through this pointer; the threads stay apart because no two calls get
    // the same row.
    Byte* dst_;
    int step_;
};

template <const YUVtoRGBCoeffs& Coeffs>
void fromYuv444(int width, int height, const Byte* src, int src_step, Byte* dst, int dst_step, int channels,
                int blue_index) {
    const RgbWriter writer(Coeffs, width, dst, dst_step, {channels, blue_index});
    forEachRow(height, 1, [&](int row) { writer.writeRow(row, rowOf(src, src_step, row)); });
}

void fromSubsampled(const RgbWriter& writer, int height, const Byte* y, int y_step,
                    const ChromaPlanes<const Byte>& chroma) {
    // `row / 2` finds the chroma of a pair: rows 4 and 5 share chroma row 2.
    forEachRow(height, 2, [&](int row) { writer.writeRowPair(row, y, y_step, chroma.row(row / 2)); });
}

template <const YUVtoRGBCoeffs& Coeffs>
void fromNv12(int width, int height, const Byte* src_y, int y_step, const Byte* src_uv, int uv_step,
              Byte* dst, int dst_step, int channels, int blue_index) {
    fromSubsampled({Coeffs, width, dst, dst_step, {channels, blue_index}}, height, src_y, y_step,
                   {src_uv, uv_step});
}

template <const YUVtoRGBCoeffs& Coeffs>
void fromYuv420(int width, int height, const Byte* src_y, int y_step, const Byte* src_u, int u_step,
                const Byte* src_v, int v_step, Byte* dst, int dst_step, int channels, int blue_index) {
    fromSubsampled({Coeffs, width, dst, dst_step, {channels, blue_index}}, height, src_y, y_step,
                   {src_u, u_step, src_v, v_step});
}

constexpr PackedKernel YUV444toRGB_BT601_Full = fromYuv444<kFromBt601Full>;
constexpr PackedKernel YUV444toRGB_BT601_Limited = fromYuv444<kFromBt601Limited>;
constexpr PackedKernel YUV444toRGB_BT709_Full = fromYuv444<kFromBt709Full>;
constexpr PackedKernel YUV444toRGB_BT709_Limited = fromYuv444<kFromBt709Limited>;
constexpr NV12toRGBKernel NV12toRGB_BT601_Full = fromNv12<kFromBt601Full>;
constexpr NV12toRGBKernel NV12toRGB_BT601_Limited = fromNv12<kFromBt601Limited>;
constexpr NV12toRGBKernel NV12toRGB_BT709_Full = fromNv12<kFromBt709Full>;
constexpr NV12toRGBKernel NV12toRGB_BT709_Limited = fromNv12<kFromBt709Limited>;
constexpr YUV420toRGBKernel YUV420toRGB_BT601_Full = fromYuv420<kFromBt601Full>;
constexpr YUV420toRGBKernel YUV420toRGB_BT601_Limited = fromYuv420<kFromBt601Limited>;
constexpr YUV420toRGBKernel YUV420toRGB_BT709_Full = fromYuv420<kFromBt709Full>;
constexpr YUV420toRGBKernel YUV420toRGB_BT709_Limited = fromYuv420<kFromBt709Limited>;

}  // namespace

PackedKernel SelectYUV444toRGBKernel(int bt709, int video_range) {
    // All four entries are set, so null comes back only for a flag other than 0 and 1.
    constexpr ByStandard<PackedKernel> kKernels{YUV444toRGB_BT601_Full, YUV444toRGB_BT601_Limited,
                                                YUV444toRGB_BT709_Full, YUV444toRGB_BT709_Limited};
    return kKernels.select(bt709, video_range);
}

NV12toRGBKernel SelectNV12toRGBKernel(int bt709, int video_range) {
    constexpr ByStandard<NV12toRGBKernel> kKernels{NV12toRGB_BT601_Full, NV12toRGB_BT601_Limited,
                                                   NV12toRGB_BT709_Full, NV12toRGB_BT709_Limited};
    return kKernels.select(bt709, video_range);
}

YUV420toRGBKernel SelectYUV420toRGBKernel(int bt709, int video_range) {
    constexpr ByStandard<YUV420toRGBKernel> kKernels{YUV420toRGB_BT601_Full, YUV420toRGB_BT601_Limited,
                                                     YUV420toRGB_BT709_Full, YUV420toRGB_BT709_Limited};
    return kKernels.select(bt709, video_range);
}

}  // namespace qorm
