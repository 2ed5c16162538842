/*
 * Gives the camera tests a fixture that starts the simulator, takes the first listed camera and
 * opens both handles on it.
 */
#pragma once

#include <string>
#include <vector>

#include <gmock/gmock.h>

#include "support/camsim.h"
#include "support/scratch_pc.h"
#include "uvc/camera_list.h"
#include "uvc/uvc_camera.h"
#include "uvc/uvc_camera_extend.h"

/// A simulated PC of its own with a camera, and both handles of that camera.
class CameraTest : public testing::Test {
protected:
    explicit CameraTest(std::vector<std::string> cameras = {}) : cameras_(std::move(cameras)) {}

    static std::vector<uvc::UVCCameraInfo> list() {
        std::vector<uvc::UVCCameraInfo> cameras;
        bool hasVirtual = false;
        uvc::GetCameraList(cameras, hasVirtual);
        return cameras;
    }

    /// `camsim WORD SERIAL more...`
    std::string tell(const std::string& word, const std::vector<std::string>& more = {}) const {
        std::vector<std::string> words{word, cameras_.serial()};
        words.insert(words.end(), more.begin(), more.end());
        return Camsim::tell(words);
    }

    // The order of these members matters, as they are built from top to bottom: the list can be
    // read only once the simulated camera runs, and the handles need its entry. at(0) throws if no
    // camera is listed.
    ScratchPc pc_;
    Camsim cameras_;
    const uvc::UVCCameraInfo info_ = list().at(0);
    uvc::UVCCameraExtendZeruzezera extend_{info_};
    uvc::UVCCameraZeruzezera standard_{info_};
};
