#include "camctl/camera.h"

#include <charconv>
#include <cstdio>

#include "uvc/camera_list.h"

namespace camctl {

std::vector<uvc::UVCCameraInfo> connectedCameras() {
    std::vector<uvc::UVCCameraInfo> cameras;
    bool hasVirtual = false;
    uvc::GetCameraList(cameras, hasVirtual);
    return cameras;
}

Result fail(Result result, const std::string& reason) {
    std::fprintf(stderr, "camctl: %s\n", reason.c_str());
    return result;
}

std::optional<std::int32_t> parseNumber(const std::string& text) {
    std::int32_t number = 0;
    const char* end = text.data() + text.size();
    const auto [stop, error] = std::from_chars(text.data(), end, number);
    if (error != std::errc{} || stop != end) return std::nullopt;
    return number;
}

}  // namespace camctl
