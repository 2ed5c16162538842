#pragma once

#include <optional>

#include <opencv2/core/mat.hpp>

#include "vision/hands/hand_networks.h"

/// Mattes may have any size. Joints are in pixels of the picture, whose size is given beside them.
namespace vexa::bokeh {

struct Arm {
    float share = 0;    ///< How much of the forearm is in the matte, from 0 to 1.
    float bent = 0;     ///< The angle between the hand and it, in radians.
    cv::Point2f begin;  ///< Where the matte has it; between the wrist and there it is missing.
    cv::Point2f end;    ///< As far towards the elbow as it was looked for.
};

/// Looks for the forearm of a hand in the matte. Somebody else's hand beside the user has none there, as his
/// arm is cut away with him. `last` is the one of the frame before, if there was one.
[[nodiscard]] Arm armOf(const hands::Joints& joints, const std::optional<Arm>& last, const cv::Mat& matte,
                        cv::Size2f picture);

/// Puts the hand into the matte, and what is missing between it and the arm.
void drawHand(cv::Mat& matte, const hands::Joints& joints, const Arm& arm, cv::Size2f picture);

}  // namespace vexa::bokeh
