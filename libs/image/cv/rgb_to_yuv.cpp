/*
 * Turns packed 8-bit colour rows into gray, packed YUV444 or 4:2:0 planes. A selector returns a
 * function already bound to one matrix and range, which sets up one RgbRows for the image and lets
 * forEachRow share out the rows. RgbRows doesn't change once built, so the threads use it together
 * while each writes rows of its own. Within a row the vector path takes the whole blocks and
 * convert() the pixels left over; both must give the same bytes, or a seam would show.
 */
#include "image/cv/color_kernels.h"
#include "image/cv/kernel_tools.h"

namespace qorm {
namespace {

using Byte = std::uint8_t;

struct Yuv {
    Byte y, u, v;
};

/// Converts the rows of one image: the start of each by the vector path, the rest pixel by pixel.
class RgbRows {
public:
    // VectorPath splits the width here, once for the image: with blocks of 16 pixels a width of 50
    // leaves 48 to the vector path and 2 to the plain loops.
    RgbRows(const RGBtoYUVCoeffs& coeffs, int width, const Byte* src, int step, RgbLayout layout)
        : coeffs_(coeffs), layout_(layout), width_(width), vector_(width), src_(src), step_(step) {}

    void RowToLuma(int row, Byte* y) const {
        const Byte* rgb = rowOf(src_, step_, row);
        // Without a vector path `rows` is null and the vector width 0, so this test also guards
        // the pointer.
        if (vector_.width > 0) vector_.rows->rgbToLuma(coeffs_, layout_, vector_.width, rgb, y);
        for (int x = vector_.width; x < width_; ++x)
            y[x] = convert(rgb, x).y;
    }

    void RowToYUV444(int row, Byte* yuv) const {
        const Byte* rgb = rowOf(src_, step_, row);
        if (vector_.width > 0) vector_.rows->rgbToYuv444(coeffs_, layout_, vector_.width, rgb, yuv);
        for (int x = vector_.width; x < width_; ++x) {
            const Yuv pixel = convert(rgb, x);
            yuv[3 * x] = pixel.y;
            yuv[3 * x + 1] = pixel.u;
            yuv[3 * x + 2] = pixel.v;
        }
    }

    /// For even rows, into planes or into pairs.
    void RowToYUV420(int row, Byte* y, ChromaRow<Byte> chroma) const {
        const Byte* rgb = rowOf(src_, step_, row);
        if (vector_.width > 0) vector_.rows->rgbToYuv420(coeffs_, layout_, vector_.width, rgb, y, chroma);
        // Takes two pixels at a time, so the width must be even. Chroma is the left pixel's alone,
        // not a mean. Pixel 6 stores its U at index 6 among pairs (step 2) and at 3 in a plane
        // (step 1).
        for (int x = vector_.width; x < width_; x += 2) {
            const Yuv left = convert(rgb, x);
            y[x] = left.y;
            y[x + 1] = convert(rgb, x + 1).y;
            chroma.u[x / 2 * chroma.step] = left.u;
            chroma.v[x / 2 * chroma.step] = left.v;
        }
    }

private:
    /// Chroma comes from the luma as it is stored, that is after its rounding.
    [[nodiscard]] Yuv convert(const Byte* row, int x) const {
        const Byte* pixel = row + x * layout_.channels;
        const int red = pixel[layout_.redIndex()];
        const int blue = pixel[layout_.blue_index];
        const int luma = rounded(red * coeffs_.kR + pixel[1] * coeffs_.kG + blue * coeffs_.kB);
        // Scales the rounded luma back to the range of the colours, so that it can be subtracted
        // from them; where it equals blue, U is exactly kNeutralChroma. The vector path rounds at
        // the same points, so dropping one rounding here would make the two differ.
        const int fullLuma = rounded(luma * coeffs_.ky);
        // The vector path adds the offset with wrap-around instead of clamping, so the two agree
        // only while the coefficients keep luma plus offset at 255 or less.
        return {.y = saturated(luma + coeffs_.y_offset),
                .u = saturated(rounded((blue - fullLuma) * coeffs_.kU) + kNeutralChroma),
                .v = saturated(rounded((red - fullLuma) * coeffs_.kV) + kNeutralChroma)};
    }

    RGBtoYUVCoeffs coeffs_;
    RgbLayout layout_;
    int width_;
    VectorPath vector_;
    // Borrowed from the caller; `step_` counts bytes, not pixels.
    const Byte* src_;
    int step_;
};

template <const RGBtoYUVCoeffs& Coeffs>
void toGray(int width, int height, const Byte* src, int src_step, Byte* dst, int dst_step, int channels,
            int blue_index) {
    const RgbRows rows(Coeffs, width, src, src_step, {channels, blue_index});
    forEachRow(height, 1, [&](int row) { rows.RowToLuma(row, rowOf(dst, dst_step, row)); });
}

template <const RGBtoYUVCoeffs& Coeffs>
void toYuv444(int width, int height, const Byte* src, int src_step, Byte* dst, int dst_step, int channels,
              int blue_index) {
    const RgbRows rows(Coeffs, width, src, src_step, {channels, blue_index});
    forEachRow(height, 1, [&](int row) { rows.RowToYUV444(row, rowOf(dst, dst_step, row)); });
}

// One call of the lambda handles two rows, so the height must be even, and each chroma row has a
// single writer. Row 6 fills luma rows 6 and 7 and chroma row 3; row 7 adds nothing to the chroma.
void toSubsampled(const RgbRows& rows, int height, Byte* y, int y_step, const ChromaPlanes<Byte>& chroma) {
    forEachRow(height, 2, [&](int row) {
        rows.RowToYUV420(row, rowOf(y, y_step, row), chroma.row(row / 2));
        rows.RowToLuma(row + 1, rowOf(y, y_step, row + 1));
    });
}

template <const RGBtoYUVCoeffs& Coeffs>
void toNv12(int width, int height, const Byte* src, int src_step, Byte* dst_y, int y_step, Byte* dst_uv,
            int uv_step, int channels, int blue_index) {
    // The braces build temporaries that live until the call ends. Two values for the chroma mean
    // U, V pairs, four mean separate planes.
    toSubsampled({Coeffs, width, src, src_step, {channels, blue_index}}, height, dst_y, y_step,
                 {dst_uv, uv_step});
}

template <const RGBtoYUVCoeffs& Coeffs>
void toYuv420(int width, int height, const Byte* src, int src_step, Byte* dst_y, int y_step, Byte* dst_u,
              int u_step, Byte* dst_v, int v_step, int channels, int blue_index) {
    toSubsampled({Coeffs, width, src, src_step, {channels, blue_index}}, height, dst_y, y_step,
                 {dst_u, u_step, dst_v, v_step});
}

constexpr PackedKernel RGBtoGRAY_BT601_Full = toGray<kToBt601Full>;
constexpr PackedKernel RGBtoGRAY_BT709_Full = toGray<kToBt709Full>;
constexpr PackedKernel RGBtoYUV444_BT601_Full = toYuv444<kToBt601Full>;
constexpr PackedKernel RGBtoYUV444_BT601_Limited = toYuv444<kToBt601Limited>;
constexpr PackedKernel RGBtoYUV444_BT709_Full = toYuv444<kToBt709Full>;
constexpr PackedKernel RGBtoYUV444_BT709_Limited = toYuv444<kToBt709Limited>;
constexpr RGBtoNV12Kernel RGBtoNV12_BT601_Full = toNv12<kToBt601Full>;
constexpr RGBtoNV12Kernel RGBtoNV12_BT601_Limited = toNv12<kToBt601Limited>;
constexpr RGBtoNV12Kernel RGBtoNV12_BT709_Full = toNv12<kToBt709Full>;
constexpr RGBtoNV12Kernel RGBtoNV12_BT709_Limited = toNv12<kToBt709Limited>;
constexpr RGBtoYUV420Kernel RGBtoYUV420_BT601_Full = toYuv420<kToBt601Full>;
constexpr RGBtoYUV420Kernel RGBtoYUV420_BT601_Limited = toYuv420<kToBt601Limited>;
constexpr RGBtoYUV420Kernel RGBtoYUV420_BT709_Full = toYuv420<kToBt709Full>;
constexpr RGBtoYUV420Kernel RGBtoYUV420_BT709_Limited = toYuv420<kToBt709Limited>;

}  // namespace

PackedKernel SelectRGBtoGRAYKernel(int bt709, int video_range) {
    // The limited entries stay null, so asking for the limited range gives null, as flags other
    // than 0 and 1 do.
    constexpr ByStandard<PackedKernel> kKernels{.bt601Full = RGBtoGRAY_BT601_Full,
                                                .bt709Full = RGBtoGRAY_BT709_Full};
    return kKernels.select(bt709, video_range);
}

PackedKernel SelectRGBtoYUV444Kernel(int bt709, int video_range) {
    // Entries go by position in the order of ByStandard's members, which share one type, so a
    // swapped pair would compile and give wrong colours.
    constexpr ByStandard<PackedKernel> kKernels{RGBtoYUV444_BT601_Full, RGBtoYUV444_BT601_Limited,
                                                RGBtoYUV444_BT709_Full, RGBtoYUV444_BT709_Limited};
    return kKernels.select(bt709, video_range);
}

RGBtoNV12Kernel SelectRGBtoNV12Kernel(int bt709, int video_range) {
    constexpr ByStandard<RGBtoNV12Kernel> kKernels{RGBtoNV12_BT601_Full, RGBtoNV12_BT601_Limited,
                                                   RGBtoNV12_BT709_Full, RGBtoNV12_BT709_Limited};
    return kKernels.select(bt709, video_range);
}

RGBtoYUV420Kernel SelectRGBtoYUV420Kernel(int bt709, int video_range) {
    constexpr ByStandard<RGBtoYUV420Kernel> kKernels{RGBtoYUV420_BT601_Full, RGBtoYUV420_BT601_Limited,
                                                     RGBtoYUV420_BT709_Full, RGBtoYUV420_BT709_Limited};
    return kKernels.select(bt709, video_range);
}

}  // namespace qorm
