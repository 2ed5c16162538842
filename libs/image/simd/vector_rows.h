#pragma once

#include <cstdint>

#include "image/cv/color_coeffs.h"

namespace qorm {

/// A row of luma, and the row of colours that is made from it.
struct LumaToRgb {
    const std::uint8_t* y;
    std::uint8_t* rgb;
};

/// The vector path of the colour conversions for one instruction set. Each function converts the first
/// `count` pixels of a row, a multiple of `block`, to exactly the bytes that the plain formulas give.
struct VectorRows {
    using Byte = std::uint8_t;

    int block;
    void (*rgbToLuma)(const RGBtoYUVCoeffs&, RgbLayout, int count, const Byte* rgb, Byte* y);
    void (*rgbToYuv420)(const RGBtoYUVCoeffs&, RgbLayout, int count, const Byte* rgb, Byte* y,
                        ChromaRow<Byte>);
    void (*rgbToYuv444)(const RGBtoYUVCoeffs&, RgbLayout, int count, const Byte* rgb, Byte* yuv);
    /// Converts the two rows that share their chroma.
    void (*yuv420ToRgb)(const YUVtoRGBCoeffs&, RgbLayout, int count, ChromaRow<const Byte>, LumaToRgb upper,
                        LumaToRgb lower);
    void (*yuv444ToRgb)(const YUVtoRGBCoeffs&, RgbLayout, int count, const Byte* yuv, Byte* rgb);
};

extern const VectorRows kSse41Rows;
extern const VectorRows kAvx2Rows;

}  // namespace qorm
