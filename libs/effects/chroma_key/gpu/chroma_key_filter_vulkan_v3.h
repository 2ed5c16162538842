#pragma once

#include <memory>

#include "effects/chroma_key/gpu/chroma_key_filter_vulkan.h"

namespace qorm::bokeh_blur {

/// The keyer on Vulkan. Where that is unusable, Init still succeeds, ApplyFilter falls back to that of
/// ChromaKeyFilter, and the calls for slots fail.
class ChromaKeyFilterVulkanV3 final : public ChromaKeyFilterVulkan {
public:
    ChromaKeyFilterVulkanV3();
    ~ChromaKeyFilterVulkanV3() override;

    Status Init() override { return InitializeVulkan(); }
    /// All steps of a frame, in slot 0.
    Status ApplyFilter(const cv::Mat& input, const KeySettings& settings, cv::Mat& output) override;
    /// Frames that are being processed keep the background before. At first it is black.
    Status SetBackGroundImg(const cv::Mat& image) override;

    Status UploadFrame(const cv::Mat& frame, const KeySettings& settings, int slot) override;
    Status ProcessAsync(int slot) override;
    Status DownloadResult(cv::Mat& output, int slot) override;
    Status WaitForSlot(int slot) override;

private:
    struct Gpu;

    Status InitializeVulkan();
    Status createSlots();
    Status waitForAll();
    /// Success when the slot exists.
    [[nodiscard]] Status checkSlot(int slot, std::int32_t codeWithoutVulkan = Status::kUninitialized) const;

    std::unique_ptr<Gpu> gpu_;  ///< Null until Init, and where Vulkan is unusable.
};

}  // namespace qorm::bokeh_blur
