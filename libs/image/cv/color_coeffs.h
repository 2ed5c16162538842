#pragma once

/// The numbers of the 8-bit colour conversions, for the plain and the vector path alike. Weights are
/// fixed-point numbers with 14 fractional bits.
namespace qorm {

inline constexpr int kFractionBits = 14;
inline constexpr int kOne = 1 << kFractionBits;
inline constexpr int kHalf = kOne / 2;

inline constexpr int kNeutralChroma = 128;
inline constexpr int kLimitedBlack = 16;
/// 255 / 219, which stretches limited luma to the full range.
inline constexpr int kLimitedGain = 19077;

struct RGBtoYUVCoeffs {
    int kR, kG, kB;  ///< Luma from the colours.
    int kU, kV;      ///< Chroma from blue and red less luma.
    int y_offset;
    int ky;  ///< Brings luma back to the range of the colours.
};
inline constexpr RGBtoYUVCoeffs kToBt601Full{4899, 9617, 1868, 9246, 11686, 0, kOne};
inline constexpr RGBtoYUVCoeffs kToBt709Full{3483, 11718, 1183, 8829, 10404, 0, kOne};
inline constexpr RGBtoYUVCoeffs kToBt601Limited{4207, 8260, 1604, 8122, 10265, kLimitedBlack, kLimitedGain};
inline constexpr RGBtoYUVCoeffs kToBt709Limited{2991, 10064, 1016, 7756, 9139, kLimitedBlack, kLimitedGain};

struct YUVtoRGBCoeffs {
    int y_offset;
    int ky;
    int rv, gu, gv, bu;  ///< V into red, U and V into green, U into blue.
};
inline constexpr YUVtoRGBCoeffs kFromBt601Full{0, kOne, 22970, -5638, -11700, 29032};
inline constexpr YUVtoRGBCoeffs kFromBt709Full{0, kOne, 25802, -3069, -7670, 30402};
inline constexpr YUVtoRGBCoeffs kFromBt601Limited{kLimitedBlack, kLimitedGain, 26149, -6419, -13320, 33050};
inline constexpr YUVtoRGBCoeffs kFromBt709Limited{kLimitedBlack, kLimitedGain, 29372, -3494, -8731, 34610};

/// The bytes of a pixel of the RGB family. Green is byte 1, and a fourth byte is alpha.
struct RgbLayout {
    [[nodiscard]] constexpr int redIndex() const { return blue_index ^ 2; }

    int channels;    ///< 3 or 4.
    int blue_index;  ///< 0 or 2.
};

/// One row of 4:2:0 chroma. Sample i is `u[i * step]` and `v[i * step]`.
template <class Byte>
struct ChromaRow {
    Byte* u;
    Byte* v;
    int step;  ///< 1 in planes of their own; 2 in pairs, where V follows U.
};

}  // namespace qorm
