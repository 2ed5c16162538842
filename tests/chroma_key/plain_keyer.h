#pragma once

#include <opencv2/core/mat.hpp>

#include "effects/chroma_key/key_settings.h"

struct PlainKey {
    cv::Scalar color;
    bool isGreen;
    qorm::bokeh_blur::KeySettings settings;
};

/// Which distance says how much of its colour a pixel at the outline keeps.
enum class SpillBy { Blurred, OwnWhereLess };

/// What the keyer's kernels make of an opaque BGRA frame before one colour, by whole images and with no
/// thought of speed.
cv::Mat plainlyKeyed(const cv::Mat& frame, const PlainKey& key, const cv::Scalar& behind, SpillBy spillBy);
