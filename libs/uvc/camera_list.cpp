#include "uvc/camera_list.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <string_view>
#include <utility>

#include "foundation/log.h"
#include "foundation/text.h"
#include "platform/devices/video_input.h"
#include "uvc/camera_model.h"
#include "uvc/capture_device.h"

namespace uvc {
namespace {

constexpr std::string_view kVirtualCameraName = "Korvel Virtual Camera";

platform::DeviceResult listInputs(std::vector<platform::VideoInputEntry>& inputs) {
    const auto result = platform::listVideoInputs(inputs);
    // An empty category is an ordinary answer on a PC without cameras.
    if (result < 0 && result != platform::device_result::kFailed) {
        LOG_E() << "Couldn't create class enumerator! hr= " << result;
    }
    return result;
}

const char* shown(const std::optional<std::string>& name) {
    return name ? name->c_str() : "null";
}

}  // namespace

void ParseUsbDevicePath(const std::string& display_name, std::uint16_t& vid, std::uint16_t& pid) {
    // An interface of a composite device and its instance: "vid_2e1a&pid_4c05&mi_00#7&2b3c4d5e&0&0000#".
    constexpr std::array<std::string_view, 8> parts = {"vid_", "&pid_", "&mi_", "#", "&", "&", "&", "#"};
    const std::string name = text::lowerCase(display_name);
    std::array<const char*, parts.size()> behind{};
    std::size_t at = 0;
    for (std::size_t i = 0; i < parts.size(); ++i) {
        at = name.find(parts[i], at);
        if (at == std::string::npos) return;
        at += parts[i].size();
        behind[i] = name.data() + at;
    }
    const char* const end = name.data() + name.size();
    std::from_chars(behind[0], end, vid, 16);
    std::from_chars(behind[1], end, pid, 16);
}

platform::DeviceResult GetCameraList(std::vector<UVCCameraInfo>& cameras, bool& has_virtual_camera) {
    has_virtual_camera = false;
    std::vector<platform::VideoInputEntry> inputs;
    if (const auto result = listInputs(inputs); result < 0) return result;

    for (const auto& input : inputs) {
        if (!input.displayName || !input.friendlyName) continue;
        UVCCameraInfo camera{*input.friendlyName, *input.displayName};
        ParseUsbDevicePath(camera.display_name, camera.vid, camera.pid);
        if (camera.vid == kVendorId) {
            if (modelOf(camera.pid).supported()) cameras.push_back(std::move(camera));
        } else if (camera.friendly_name.find(kVirtualCameraName) != std::string::npos) {
            has_virtual_camera = true;
        }
    }
    return platform::device_result::kOk;
}

platform::DeviceResult FindCaptureDevice(const UVCCameraInfo& camera,
                                         std::shared_ptr<platform::VideoInput>& input) {
    LOG_I() << "FindCaptureDevice target friendly_name: " << camera.friendly_name
            << ", display_name: " << camera.display_name;
    std::vector<platform::VideoInputEntry> entries;
    if (const auto result = listInputs(entries); result < 0) {
        if (result == platform::device_result::kFailed) LOG_E() << "Couldn't create class enumerator!";
        return result;
    }

    for (const auto& entry : entries) {
        if (entry.friendlyName != camera.friendly_name || entry.displayName != camera.display_name) continue;
        LOG_I() << "FindCaptureDevice matched candidate friendly_name: " << shown(entry.friendlyName)
                << ", unique_name: " << shown(entry.displayName);
        const auto result = platform::VideoInput::open(entry, input);
        if (result == platform::device_result::kOk) return result;
        if (result == platform::device_result::kAccessDenied) {
            LOG_E() << "no permission to use " << camera.friendly_name
                    << "; add this user to the group video";
            return result;
        }
        LOG_E() << "FindCaptureDevice BindToObject failed, hr: " << result
                << ", friendly_name: " << shown(entry.friendlyName)
                << ", unique_name: " << shown(entry.displayName);
    }
    LOG_E() << "FindCaptureDevice failed, target friendly_name: " << camera.friendly_name
            << ", target display_name: " << camera.display_name
            << ", hr: " << platform::device_result::kFalse;
    return platform::device_result::kFalse;
}

bool isForbidden(const UVCCameraInfo& camera) {
    std::shared_ptr<platform::VideoInput> input;
    return FindCaptureDevice(camera, input) == platform::device_result::kAccessDenied;
}

}  // namespace uvc
