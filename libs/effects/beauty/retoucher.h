#pragma once

#include <opencv2/core/mat.hpp>

#include "effects/beauty/look.h"

namespace beauty {

/// Retouches RGBA pictures. All is decided on a small copy, which gives each place a gain and an offset; the
/// picture itself is gone through once. It keeps nothing from one picture to the next but its memory.
class Retoucher {
public:
    /// Finds the skin, and its colour without lines and blemishes.
    void analyse(const cv::Mat& picture);
    /// In place, on the picture that was analysed last. It leaves opaque.
    void retouch(cv::Mat& picture, const Look& look);

private:
    void shrink(const cv::Mat& picture);
    void findSkin();
    void evenSkin();
    void spareEdges();

    cv::Mat medium_;
    cv::Mat grey_;
    cv::Mat ranges_;

    // These are of the small copy's size.
    cv::Mat small_;
    cv::Mat colors_;    ///< Four floats from 0 to 1.
    cv::Mat contrast_;  ///< A byte: the range of brightness among a pixel's neighbours.
    cv::Mat skin_;      ///< From 0 to 1: how much it looks like skin.
    cv::Mat evened_;    ///< The colour of the skin around, and how much of it the place may take on.
    cv::Mat squares_;   ///< Of the luma of the skin around, summed with their weights.
    cv::Mat changes_;   ///< The offsets of red, green and blue, and the gain.
};

}  // namespace beauty
