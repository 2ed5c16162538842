#pragma once

#include <memory>

#include <opencv2/core/mat.hpp>

#include "effects/chroma_key/key_settings.h"
#include "image/pixel_format.h"
#include "image/status.h"

namespace qorm::bokeh_blur {
class ChromaKeyFilter;
}

namespace zurn::bokeh_blur {

/// The one way in which programs key frames: it makes a keyer and forwards to it. ChromaKeyFilter and
/// ChromaKeyFilterVulkan tell what the calls do; each is kInvalidParam without a keyer that has it. One
/// thread at a time.
class ChromaKeyFilterWrapper {
public:
    /// A fresh keyer on Vulkan. It is also a success when Vulkan turns out to be unusable.
    qorm::Status InitV3();
    /// A fresh keyer that does the same on the processor. It has no slots, and takes either pixel format.
    qorm::Status initOnProcessor();

    qorm::Status ApplyFilter(const cv::Mat& input, const qorm::bokeh_blur::KeySettings& settings,
                             cv::Mat& output);
    qorm::Status SetBackGroundImg(const cv::Mat& image);
    qorm::Status SetKeyColor(const cv::Scalar& color);
    qorm::Status SetSimilarity_Max(float green, float blue);

    qorm::Status SetPixelFormat(qorm::ePixelFormat format);
    qorm::Status UploadFrame(const cv::Mat& frame, const qorm::bokeh_blur::KeySettings& settings, int slot);
    qorm::Status ProcessAsync(int slot);
    qorm::Status WaitForSlot(int slot);
    qorm::Status DownloadResult(cv::Mat& output, int slot);

private:
    std::shared_ptr<qorm::bokeh_blur::ChromaKeyFilter> filter_;
};

}  // namespace zurn::bokeh_blur
