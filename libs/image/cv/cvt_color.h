#pragma once

#include <opencv2/core/mat.hpp>

#include "image/pixel_format.h"
#include "image/status.h"

/// Conversions between pixel formats. A 4:2:0 image is one channel of bytes with 3/2 times the picture's
/// rows. `video_range` is 1 for luma from 16 to 235 and 0 for the full range; `bt709` is 1 for that
/// standard's matrix and 0 for BT.601's. Calls on different images may run at the same time.
namespace qorm {

/// Converts among the RGB family, between that family and gray, YUV444, YUV420 or NV12, and from YUV420 or
/// NV12 to gray; any other pair is kUnsupported. `src` and `dst` may be the same image. For equal formats
/// `dst` shares the pixels of `src`, unless `deep_copy` is set.
///
/// Where OpenCV does the work (no YUV matrix is involved), it throws on an image that isn't what its format
/// says.
Status ConvertImageFormat(const cv::Mat& src, ePixelFormat src_format, ePixelFormat dst_format, cv::Mat& dst,
                          bool deep_copy, int video_range, int bt709);

// What ConvertImageFormat is made of. Here `src` and `dst` don't share their pixels.

/// Also for 16-bit and float images, whose limited range has no offset. For bytes there is only the full
/// range.
Status ConvertRGBtoGRAY(const cv::Mat& src, cv::Mat& dst, ePixelFormat src_format, ePixelFormat dst_format,
                        int video_range, int bt709);
Status ConvertRGBtoYUV420(const cv::Mat& src, cv::Mat& dst, ePixelFormat src_format, ePixelFormat dst_format,
                          int video_range, int bt709);
Status ConvertRGBtoYUV444(const cv::Mat& src, cv::Mat& dst, ePixelFormat src_format, ePixelFormat dst_format,
                          int video_range, int bt709);
Status ConvertYUV420toRGB(const cv::Mat& src, cv::Mat& dst, ePixelFormat src_format, ePixelFormat dst_format,
                          int video_range, int bt709);
Status ConvertYUV444toRGB(const cv::Mat& src, cv::Mat& dst, ePixelFormat src_format, ePixelFormat dst_format,
                          int video_range, int bt709);

}  // namespace qorm
