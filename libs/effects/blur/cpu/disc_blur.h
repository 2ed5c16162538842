#pragma once

#include <opencv2/core/mat.hpp>

#include "effects/blur/bokeh_config.h"

namespace vexa::bokeh {

/// A pixel of less weight is left as it is.
inline constexpr float kSharpBelow = 1e-7f;

/// How far the pixels of one plane spread.
struct Disc {
    [[nodiscard]] static Disc ofLuma(int radius);
    [[nodiscard]] static Disc ofChroma(int radius);

    int radius;         ///< In pixels of the luma plane.
    int first, last;    ///< The offsets of the neighbours that a pixel looks at, in both directions.
    float reachFactor;  ///< From a pixel's spread to the squared distance that it reaches in this plane.
};

/// One plane and what belongs to it, all of one size.
struct PlaneToBlur {
    cv::Mat values;      ///< Bytes.
    cv::Mat brightness;  ///< Bytes; what highlight weighting goes by.
    cv::Mat weights;     ///< Floats, from 0 (sharp) to 1 (spread over the whole disc).
    cv::Mat result;      ///< Bytes; must not share pixels with the others.
};

/// Milliseconds, summed over the threads that took part.
struct KernelTime {
    double prePass = 0;
    double mainPass = 0;

    KernelTime& operator+=(const KernelTime& other);
};

/// Blurs as a lens does. A pixel of weight w has the spread A = w * radius^2 and shares its light out over a
/// disc of that squared radius. Each pixel becomes the mean of the discs that reach it, in which a neighbour
/// counts min(2, (its spread / own spread)^1.5) times: so what is sharp neither takes nor gives light.
KernelTime blurWithDiscs(const PlaneToBlur& plane, const Disc& disc, Weighting weighting);

}  // namespace vexa::bokeh
