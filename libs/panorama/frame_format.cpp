/*
 * Keeps the description of the fed frames consistent while its settings change. The pixel format
 * determines the channel count and whether memory reduction can stay on, and raw input overrides
 * the format. SetReduceMemory must therefore come after SetPixelFormat, because a request made
 * before NV12 is set is dropped.
 */
#include "panorama/frame_format.h"

#include <tuple>

#include "image/cv/cvt_color.h"
#include "image/failure.h"

namespace qorm::elasticflow {
namespace {

/// 0 for a format that the stitcher doesn't take.
int channelsOf(ePixelFormat format) {
    switch (format) {
        case ePixelFormat::RGB24:
        case ePixelFormat::BGR24:
            return 3;
        case ePixelFormat::BGRA32:
        case ePixelFormat::RGBA32:
            return 4;
        case ePixelFormat::NV12:
            // Luma and chroma lie below each other in a single one-channel image.
            return 1;
        default:
            return 0;
    }
}

}  // namespace

Status FrameFormat::SetPixelFormat(ePixelFormat format) {
    if (raw_input_) format = ePixelFormat::RGB24;
    if (channelsOf(format) == 0) {
        const std::string condition =
            "format != ePixelFormat::RGB24 && format != ePixelFormat::BGR24 && "
            "format != ePixelFormat::RGBA32 && format != ePixelFormat::BGRA32 && "
            "format != ePixelFormat::NV12";
        logFailure("qorm::elasticflow::BlendTools::SetPixelFormat: " + condition);
        return Status(Status::kUnsupported, condition);
    }
    // Reached only by accepted formats, so a refusal leaves the old format and channel count
    // together.
    pixel_format_ = format;
    channels_ = channelsOf(format);
    if (!isNv12()) {
        reduce_memory_ = false;
        LOG_I() << "Reduce memory mode only support NV12!";
    }
    return success();
}

void FrameFormat::SetRawInput(bool raw) {
    raw_input_ = raw;
    // The flag has to be set already, as SetPixelFormat reads it. Turning raw input off leaves the
    // format at RGB24.
    if (raw) std::ignore = SetPixelFormat(ePixelFormat::RGB24);
}

Status FrameFormat::SetReduceMemory(bool on) {
    reduce_memory_ = on && isNv12();
    return success();
}

Status FrameFormat::checkSupported() const {
    if (channelsOf(pixel_format_) != 0) return success();
    return Status(Status::kUnsupported, "unsupport format:" + PixelFormatName(pixel_format_));
}

int FrameFormat::frameType() const {
    return CV_MAKETYPE(raw_input_ ? CV_16U : CV_8U, channels_);
}

Status FrameFormat::nv12ToBgr(const cv::Mat& nv12, cv::Mat& bgr) const {
    return ConvertImageFormat(nv12, ePixelFormat::NV12, ePixelFormat::BGR24, bgr, false, nv12_cvt_opt_a_,
                              nv12_cvt_opt_b_);
}

Nv12Planes::Nv12Planes(const cv::Mat& nv12) : luma(nv12.rowRange(0, nv12.rows * 2 / 3)) {
    const int rows = nv12.rows / 3;
    // A picture 1080 high has 1620 rows: luma takes the first 1080 and chroma the other 540. An
    // odd last column is dropped, since reshape needs whole pairs.
    chroma = nv12(cv::Rect(0, 2 * rows, nv12.cols / 2 * 2, rows)).reshape(2);
}

}  // namespace qorm::elasticflow
