#pragma once

#include <array>

/// Reference whites in XYZ, and conversions between XYZ and linear RGB. Each row of a matrix gives one output
/// component.
namespace qorm::isp {

using ColorVector = std::array<float, 3>;
using ColorMatrix = std::array<ColorVector, 3>;

inline constexpr ColorVector kWhiteD50{0.96422f, 1.f, 0.82521f};
inline constexpr ColorVector kWhiteD65{0.950456f, 1.f, 1.088754f};

// sRGB, whose white is D65.
inline constexpr ColorMatrix kSrgbToXyz{{
    {0.412453f, 0.35758f, 0.180423f},
    {0.212671f, 0.71516f, 0.072169f},
    {0.019334f, 0.119193f, 0.950227f},
}};
inline constexpr ColorMatrix kXyzToSrgb{{
    {3.2404542f, -1.5371385f, -0.4985314f},
    {-0.969266f, 1.8760108f, 0.041556f},
    {0.0556434f, -0.2040259f, 1.0572252f},
}};

// ProPhoto (ROMM) RGB, whose white is D50.
inline constexpr ColorMatrix kProPhotoToXyz{{
    {0.7976749f, 0.1351917f, 0.0313534f},
    {0.2880402f, 0.7118741f, 0.0000857f},
    {0.f, 0.f, 0.82521f},
}};
inline constexpr ColorMatrix kXyzToProPhoto{{
    {1.3459433f, -0.2556075f, -0.0511118f},
    {-0.5445989f, 1.5081673f, 0.0205351f},
    {0.f, 0.f, 1.2118129f},
}};

}  // namespace qorm::isp
