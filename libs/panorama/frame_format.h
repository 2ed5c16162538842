#pragma once

#include <opencv2/core/mat.hpp>

#include "image/pixel_format.h"
#include "image/status.h"
#include "panorama/isp/curve.h"

namespace qorm::elasticflow {

/// What the pixels of the fed frames are like.
struct FrameFormat {
    /// Takes the RGB family and NV12; anything else is kUnsupported and changes nothing.
    Status SetPixelFormat(ePixelFormat format);
    /// Takes frames of 16 bits a sample, which are always RGB.
    void SetRawInput(bool raw);
    /// Lets NV12 tiles stay NV12 through the blend. With other formats it has no effect.
    Status SetReduceMemory(bool on);
    /// NV12 frames have the limited range if `limited` isn't 0, else the full one.
    void SetYuvRange(int limited) { nv12_cvt_opt_a_ = limited; }

    /// kUnsupported, with its name, for a format that SetPixelFormat would have refused.
    Status checkSupported() const;
    [[nodiscard]] bool isNv12() const { return pixel_format_ == ePixelFormat::NV12; }
    /// The OpenCV type of a fed frame.
    [[nodiscard]] int frameType() const;
    /// Converts an NV12 picture with this format's range and matrix. The two may be the same image.
    Status nv12ToBgr(const cv::Mat& nv12, cv::Mat& bgr) const;

    ePixelFormat pixel_format_ = ePixelFormat::BGR24;
    int channels_ = 3;
    int nv12_cvt_opt_a_ = 0;      ///< 1 for the limited range, 0 for the full one.
    int nv12_cvt_opt_b_ = 0;      ///< 1 for BT.709, 0 for BT.601.
    bool raw_input_ = false;      ///< Frames are RGB with 16 bits a sample.
    bool reduce_memory_ = false;  ///< NV12 tiles stay NV12 through the blend.
    isp::CurveLut curve_lut_;     ///< Makes bytes of raw frames, for matching them.
};

/// The planes of an NV12 picture, sharing its pixels.
struct Nv12Planes {
    explicit Nv12Planes(const cv::Mat& nv12);

    cv::Mat luma;
    cv::Mat chroma;  ///< Pairs of U and V, at half the width and height.
};

}  // namespace qorm::elasticflow
