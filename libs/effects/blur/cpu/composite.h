#pragma once

#include <opencv2/core/mat.hpp>

#include "vision/common/image_format.h"

namespace vexa::bokeh {

/// How the values of a matte turn into shares of the person: between the two limits along a logistic curve.
struct SoftEdge {
    float backgroundUpTo;
    float personFrom;
    float halfAt;
    float steepness;
};

/// Three images of one size and format. The result may be one of the other two.
struct Layers {
    cv::Mat person;
    cv::Mat background;
    cv::Mat result;
    ImageFormat format;
};

/// Lays the person over the background. The matte is floats of any size, stretched over the picture.
void composite(const Layers& layers, const cv::Mat& matte, const SoftEdge& edge);

}  // namespace vexa::bokeh
