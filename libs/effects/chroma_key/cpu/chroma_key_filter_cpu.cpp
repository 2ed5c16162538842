/*
 * Keys frames over a background, with all keying done in I420. ApplyFilter picks the path by
 * layout: I420 goes straight to keyI420, and BGRA is converted, sent through keyI420 and converted
 * back. The background is fitted on demand and kept between frames until its image or the frame
 * size changes.
 */
#include "effects/chroma_key/cpu/chroma_key_filter_cpu.h"

#include <opencv2/imgproc.hpp>

#include "effects/blur/i420.h"
#include "image/cv/cvt_color.h"
#include "image/failure.h"

namespace qorm::bokeh_blur {
namespace {

using enum ePixelFormat;

/// In BT.601's limited range, like the kernels.
Status convert(const cv::Mat& source, ePixelFormat from, ePixelFormat to, cv::Mat& target) {
    return ConvertImageFormat(source, from, to, target, /*deep_copy=*/false, /*video_range=*/1, /*bt709=*/0);
}

}  // namespace

Status ChromaKeyFilterCpu::ApplyFilter(const cv::Mat& input, const KeySettings& settings, cv::Mat& output) {
    if (input.empty()) return Status(Status::kInvalidParam, "Input image is empty");
    const KeyParams params = keyParams(settings);
    if (isI420(input)) return keyI420(input, params, output);
    if (input.type() == CV_8UC4 && input.cols % 2 == 0 && input.rows % 2 == 0)
        return keyBgra(input, params, output);
    return Status(Status::kInvalidParam, "Unsupported image format");
}

Status ChromaKeyFilterCpu::SetBackGroundImg(const cv::Mat& image) {
    if (Status status = checkBackground(image); !status.ok()) return status;
    background_ = image;
    // Forces a new conversion even when the frame size stays the same. A refused image returns
    // earlier and leaves the old background in use.
    isFitted_ = false;
    return success();
}

Status ChromaKeyFilterCpu::fitBackground(cv::Size size) {
    if (isFitted_ && pictureSizeOfI420(fitted_) == size) return success();
    cv::Mat stretched = background_;
    // As the sizes differ, resize allocates a new buffer for `stretched` and leaves the pixels of
    // `background_` alone.
    if (background_.size() != size) cv::resize(background_, stretched, size);
    QORM_TRY(convert(stretched, RGBA32, YUV420, fitted_));
    isFitted_ = true;
    return success();
}

Status ChromaKeyFilterCpu::keyI420(const cv::Mat& input, const KeyParams& params, cv::Mat& output) {
    QORM_TRY(fitBackground(pictureSizeOfI420(input)));
    // The keyer writes each row of the result while it still needs the frame's luma there for the
    // row below, so keying in place would corrupt the edge detail.
    const cv::Mat frame = input.data == output.data ? input.clone() : input;
    keyer_.key({.frame = frame, .background = fitted_, .result = output, .alpha = alpha_}, params);
    return success();
}

Status ChromaKeyFilterCpu::keyBgra(const cv::Mat& input, const KeyParams& params, cv::Mat& output) {
    cv::Mat frame, keyed;
    QORM_TRY(convert(input, BGRA32, YUV420, frame));
    QORM_TRY(keyI420(frame, params, keyed));
    QORM_TRY(convert(keyed, YUV420, BGRA32, output));
    // Must follow both steps above: keyI420 fills `alpha_` for this frame, and the conversion
    // creates the output whose fourth channel is replaced here.
    cv::insertChannel(alpha_, output, 3);
    return success();
}

}  // namespace qorm::bokeh_blur
