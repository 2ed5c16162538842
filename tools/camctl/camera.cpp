/*
 * Lists the connected cameras and prints failures for the commands.
 */
#include "camctl/camera.h"

#include <cstdio>

#include "uvc/camera_list.h"

namespace camctl {

std::vector<uvc::UVCCameraInfo> connectedCameras() {
    std::vector<uvc::UVCCameraInfo> cameras;
    bool hasVirtual = false;
    uvc::GetCameraList(cameras, hasVirtual);
    return cameras;
}

// Returns the result it was given, so callers can report and return in one statement.
Result fail(Result result, const std::string& reason) {
    std::fprintf(stderr, "camctl: %s\n", reason.c_str());
    return result;
}

}  // namespace camctl
