/*
 * Gives the commands their exit codes and one object per camera that joins its description with
 * its standard and extended controls.
 */
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "uvc/uvc_camera.h"
#include "uvc/uvc_camera_extend.h"

namespace camctl {

/// Exit codes.
enum Result { kDone = 0, kFailed = 1, kWrongWords = 2 };

struct Camera {
    explicit Camera(const uvc::UVCCameraInfo& found) : info(found), standard(found), extend(found) {}

    std::string serial() {
        std::string text;
        return extend.GetSerialNumber(text) ? text : "?";
    }

    // A copy, so it stays valid after the list it was picked from is gone.
    const uvc::UVCCameraInfo info;
    uvc::UVCCameraZeruzezera standard;
    uvc::UVCCameraExtendZeruzezera extend;
};

std::vector<uvc::UVCCameraInfo> connectedCameras();

/// Says on standard error what is wrong.
Result fail(Result result, const std::string& reason);

}  // namespace camctl
