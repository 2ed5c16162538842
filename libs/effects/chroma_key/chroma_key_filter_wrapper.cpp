/*
 * Owns one keyer and passes calls on to it through a single helper, which checks at run time that
 * the keyer exists and has the operation. One of the two init calls must come first, since the
 * setters store their values in the keyer and not here. Frames then go through ApplyFilter, or
 * through a slot by UploadFrame, ProcessAsync and DownloadResult.
 */
#include "effects/chroma_key/chroma_key_filter_wrapper.h"

#include "effects/chroma_key/cpu/chroma_key_filter_cpu.h"
#include "effects/chroma_key/gpu/chroma_key_filter_vulkan_v3.h"
#include "foundation/log.h"

namespace zurn::bokeh_blur {
namespace {

using qorm::Status;
using qorm::bokeh_blur::ChromaKeyFilter;
using qorm::bokeh_blur::ChromaKeyFilterVulkan;
using qorm::bokeh_blur::KeySettings;

/// Calls the operation if there is a filter, and one of the operation's class.
template <class Filter, class... Parameters, class... Arguments>
Status call(const std::shared_ptr<ChromaKeyFilter>& filter, Status (Filter::*operation)(Parameters...),
            Arguments&&... arguments) {
    // Casting a null pointer gives null, so a missing keyer and one of another class end in the
    // same status. The call through the member pointer is still virtual and reaches the keyer's
    // override.
    auto* const able = dynamic_cast<Filter*>(filter.get());
    return able ? (able->*operation)(std::forward<Arguments>(arguments)...) : Status(Status::kInvalidParam);
}

// Only logs; the error status comes from `call`.
void logIfMissing(const std::shared_ptr<ChromaKeyFilter>& filter) {
    if (!filter) LOG_V() << "ChromaKeyFilterWrapper: Filter not initialized.";
}

}  // namespace

// The new keyer replaces the former one, so key colour, background, divisors and pixel format must
// be set again. It stays in place even if its Init fails.
Status ChromaKeyFilterWrapper::InitV3() {
    filter_ = std::make_shared<qorm::bokeh_blur::ChromaKeyFilterVulkanV3>();
    return filter_->Init();
}

// This keyer starts with a pure green key and a black background, whatever was set on the one
// before.
Status ChromaKeyFilterWrapper::initOnProcessor() {
    filter_ = std::make_shared<qorm::bokeh_blur::ChromaKeyFilterCpu>();
    return filter_->Init();
}

Status ChromaKeyFilterWrapper::ApplyFilter(const cv::Mat& input, const KeySettings& settings,
                                           cv::Mat& output) {
    logIfMissing(filter_);
    return call(filter_, &ChromaKeyFilter::ApplyFilter, input, settings, output);
}

Status ChromaKeyFilterWrapper::SetBackGroundImg(const cv::Mat& image) {
    return call(filter_, &ChromaKeyFilter::SetBackGroundImg, image);
}

Status ChromaKeyFilterWrapper::SetKeyColor(const cv::Scalar& color) {
    return call(filter_, &ChromaKeyFilter::SetKeyColor, color);
}

Status ChromaKeyFilterWrapper::SetSimilarity_Max(float green, float blue) {
    logIfMissing(filter_);
    return call(filter_, &ChromaKeyFilter::SetSimilarity_Max, green, blue);
}

// This and the slot calls below name ChromaKeyFilterVulkan, so they give kInvalidParam after
// initOnProcessor.
Status ChromaKeyFilterWrapper::SetPixelFormat(qorm::ePixelFormat format) {
    return call(filter_, &ChromaKeyFilterVulkan::SetPixelFormat, format);
}

Status ChromaKeyFilterWrapper::UploadFrame(const cv::Mat& frame, const KeySettings& settings, int slot) {
    return call(filter_, &ChromaKeyFilterVulkan::UploadFrame, frame, settings, slot);
}

Status ChromaKeyFilterWrapper::ProcessAsync(int slot) {
    return call(filter_, &ChromaKeyFilterVulkan::ProcessAsync, slot);
}

Status ChromaKeyFilterWrapper::WaitForSlot(int slot) {
    return call(filter_, &ChromaKeyFilterVulkan::WaitForSlot, slot);
}

Status ChromaKeyFilterWrapper::DownloadResult(cv::Mat& output, int slot) {
    return call(filter_, &ChromaKeyFilterVulkan::DownloadResult, output, slot);
}

}  // namespace zurn::bokeh_blur
