#pragma once

#include "effects/chroma_key/chroma_key_filter.h"
#include "image/pixel_format.h"

namespace qorm::bokeh_blur {

/// A keyer on the GPU. It has four slots, numbered from 0, so that the caller can do other work meanwhile:
/// a frame is uploaded into a slot, processed, and downloaded later, in the layout in which it came.
class ChromaKeyFilterVulkan : public ChromaKeyFilter {
public:
    static constexpr int kSlots = 4;

    /// The layout of the frames: BGRA32, or YUV420 of even sides, as from the start.
    Status SetPixelFormat(ePixelFormat format) {
        if (format != ePixelFormat::BGRA32 && format != ePixelFormat::YUV420)
            return Status(Status::kInvalidParam, "Only BGRA32 and YUV420 are supported");
        pixel_format_ = format;
        return success();
    }

    /// Takes the key colour and the divisors as they are now. What the slot held is lost.
    virtual Status UploadFrame(const cv::Mat& frame, const KeySettings& settings, int slot) = 0;
    /// Returns while the GPU works.
    virtual Status ProcessAsync(int slot) = 0;
    /// Waits, gives the frame over the background, and frees the slot. The alpha of BGRA is the key's.
    virtual Status DownloadResult(cv::Mat& output, int slot) = 0;
    /// Fails when the GPU hasn't finished within ten seconds, like every other wait of the keyer.
    virtual Status WaitForSlot(int slot) = 0;

protected:
    ePixelFormat pixel_format_ = ePixelFormat::YUV420;
};

}  // namespace qorm::bokeh_blur
