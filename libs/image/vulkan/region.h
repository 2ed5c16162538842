#pragma once

#include <optional>

#include "image/vulkan/vulkan_memory.h"

namespace qorm {

/// The part of a buffer's or texture's image that a transfer moves: as large as `image`, at `offset`.
struct Region {
    /// What the operation that asks calls the things in its messages.
    struct Names {
        const char* image;
        const char* width;
        const char* height;
    };

    /// The condition by which the region sticks out of an image of size `whole`; nothing when it fits.
    [[nodiscard]] std::optional<std::string> misfit(cv::Size whole, Names names) const {
        if (offset.x < 0 || offset.y < 0) return "offset_x < 0 || offset_y < 0";
        if (std::int64_t{image.rows} + offset.y > whole.height)
            return std::string(names.image) + ".rows + offset_y > " + names.height;
        if (std::int64_t{image.cols} + offset.x > whole.width)
            return std::string(names.image) + ".cols + offset_x > " + names.width;
        return std::nullopt;
    }

    /// Its rows, from those of the whole image.
    [[nodiscard]] VulkanMemory::Rows within(VulkanMemory::Rows whole) const {
        return {.first = whole.first + offset.y * whole.pitch + offset.x * image.elemSize(),
                .pitch = whole.pitch};
    }

    const cv::Mat& image;
    cv::Point offset;
};

}  // namespace qorm
