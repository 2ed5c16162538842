#pragma once

#include <opencv2/core/mat.hpp>

#include "vision/common/image_format.h"

namespace vexa::bokeh {

/// How the values of a matte turn into shares of the person: between the two limits along a logistic curve.
/// The graphics card gets it as it is.
struct SoftEdge {
    float backgroundUpTo;
    float personFrom;
    float halfAt;
    float steepness;
};

/// The edge lies a little within the matte's outline, so that nothing of the room stays around the person.
/// Beyond the limits nobody would see the other layer, and most pixels are done with by a copy.
inline constexpr SoftEdge kEdgeOfPerson{
    .backgroundUpTo = 0.4f, .personFrom = 0.98f, .halfAt = 0.7f, .steepness = 20};

/// A matte that has fewer pixels than the picture and still follows its outlines: each sample holds a slope
/// and an offset, and a pixel's matte is `slope * luma + offset`, with all three stretched and luma up to 1.
using GuidedMatte = cv::Mat_<cv::Vec2f>;
[[nodiscard]] GuidedMatte guidedBy(const cv::Mat& picture, ImageFormat format, const cv::Mat& matte);
/// The matte as it is, whatever the picture shows.
[[nodiscard]] GuidedMatte unguided(const cv::Mat& matte);

/// Three images of one size and format. The result may be one of the other two.
struct Layers {
    cv::Mat person;
    cv::Mat background;
    cv::Mat result;
    ImageFormat format;
};

/// Lays the person over the background. The matte has any size, and is stretched over the picture.
void composite(const Layers& layers, const GuidedMatte& matte, const SoftEdge& edge);

}  // namespace vexa::bokeh
