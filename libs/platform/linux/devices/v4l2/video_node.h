#pragma once

#include <cerrno>
#include <filesystem>

#include <fcntl.h>
#include <sys/ioctl.h>

#include "platform/devices/device_result.h"
#include "platform/linux/system/descriptor.h"

namespace platform::v4l2 {

/// An opened video device. After a failure errno tells why.
class VideoNode {
public:
    VideoNode() = default;
    explicit VideoNode(const std::filesystem::path& file)
        : descriptor_(::open(file.c_str(), O_RDWR | O_NONBLOCK | O_CLOEXEC)) {}

    explicit operator bool() const { return static_cast<bool>(descriptor_); }
    [[nodiscard]] int descriptor() const { return descriptor_.get(); }

    template <class Argument>
    [[nodiscard]] bool ask(unsigned long request, Argument& argument) const {
        int result = 0;
        do {
            result = ::ioctl(descriptor_.get(), request, &argument);
        } while (result < 0 && errno == EINTR);
        return result >= 0;  // An answer that is shorter than expected gives its length.
    }

private:
    Descriptor descriptor_;
};

/// errno after a failed request.
[[nodiscard]] inline DeviceResult lastFailure() {
    switch (errno) {
        case ENOENT:
        case EINVAL:
            return device_result::kUnknownSelector;
        case ENODEV:
        case ESHUTDOWN:
            return device_result::kNotWorking;
        case ETIMEDOUT:
            return device_result::kTimedOut;
        default:
            return device_result::kFailed;
    }
}

}  // namespace platform::v4l2
