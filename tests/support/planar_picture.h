/*
 * Converts a packed BGR image into the three planes of a newly allocated frame.
 */
#pragma once

extern "C" {
#include <libavutil/frame.h>
}

#include <libyuv/convert.h>
#include <opencv2/core.hpp>

#include "media/frame_util.h"

/// A BGR image as a camera's picture, in YUV420P.
inline std::shared_ptr<AVFrame> planarPicture(const cv::Mat& image) {
    auto picture = FrameUtil::NewAVFrameWithBuffer(image.cols, image.rows, AV_PIX_FMT_YUV420P);
    // In libyuv's RGB24 blue comes first in memory, as in OpenCV's 8-bit BGR.
    libyuv::RGB24ToI420(image.data, static_cast<int>(image.step), picture->data[0], picture->linesize[0],
                        picture->data[1], picture->linesize[1], picture->data[2], picture->linesize[2],
                        image.cols, image.rows);
    return picture;
}
