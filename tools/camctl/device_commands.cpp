/*
 * Carries out the commands that work on the camera as a device: raw reads and writes, firmware
 * upgrades and fetching logs. Raw access checks its words and opens a connection of its own.
 * Fetching logs moves the camera into another USB mode and back, then waits until it is listed
 * again before it looks at the files.
 */
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <filesystem>

#include "camctl/commands.h"
#include "foundation/number.h"
#include "platform/system/clock.h"
#include "uvc/camera_connection.h"
#include "uvc/simple_class.h"

namespace camctl {
namespace {

using namespace std::chrono_literals;

/// The bytes behind hexadecimal digits; nothing when there are other letters, half a byte or too many.
std::optional<uvc::Payload> parseHex(const std::string& digits) {
    const auto bytes = text::hexBytes(digits);
    // Input that is too long is refused, not cut, so no shortened payload goes out.
    if (!bytes || bytes->size() > uvc::Payload::kSize) return std::nullopt;
    uvc::Payload payload;
    for (std::size_t i = 0; i < bytes->size(); ++i)
        payload.put(i, (*bytes)[i]);
    return payload;
}

/// The camera needs some seconds to come back from its other USB mode.
bool waitForReturn(const uvc::UVCCameraInfo& info) {
    const auto end = platform::clock::now() + 15s;
    const auto isBack = [&] {
        // The list is asked for anew on each round, and the camera is recognised by its display
        // name.
        return std::ranges::any_of(connectedCameras(), [&](const uvc::UVCCameraInfo& camera) {
            return camera.display_name == info.display_name;
        });
    };
    // The list is looked at before the clock, so a camera that is back already returns at once,
    // and there is at least one look.
    while (!isBack()) {
        if (platform::clock::now() > end) return false;
        platform::clock::sleep(100ms);
    }
    return true;
}

}  // namespace

Result sendRaw(Camera& camera, Words words) {
    // The position becomes the unit: A is 0, B is 1 and C is 2. As find also accepts "AB" or an
    // empty word at 0, the length is checked below before the number is used.
    const auto unit = std::string_view("ABC").find(words[0]);
    const auto selector = text::number<int>(words[1]);
    if (words[0].size() != 1 || unit == std::string_view::npos)
        return fail(kWrongWords, "the units are A, B and C");
    if (!selector || *selector < 1 || *selector > 255)
        return fail(kWrongWords, "a selector is a number from 1 to 255");
    const uvc::Control control{static_cast<uvc::Control::Unit>(unit), static_cast<std::uint32_t>(*selector)};
    const auto refused = [&] { return fail(kFailed, "the camera refused " + words[0] + words[1]); };

    uvc::CameraConnection connection("camctl", camera.info);
    // A third word makes this a write; without it the control is read.
    if (words.size() > 2) {
        const auto payload = parseHex(words[2]);
        if (!payload) return fail(kWrongWords, "HEX is up to 255 bytes with two digits each");
        return connection.write(control, *payload) ? kDone : refused();
    }
    const auto reply = connection.read(control);
    if (!reply) return refused();
    // Prints the bytes that were received, not the whole buffer. Two digits per byte, such as 0a
    // for 10, give text that can be passed back as HEX.
    for (const std::byte byte : reply->bytes().first(reply->received())) {
        std::printf("%02x", std::to_integer<unsigned>(byte));
    }
    std::puts("");
    return kDone;
}

Result upgradeFirmware(Camera& camera, Words words) {
    using Status = uvc::FirmwareUpgradeStatus;
    const auto show = [](std::int32_t progress, Status status) {
        const auto* text = [status] {
            // Without a default, compilers can warn when a status is added but has no text; the
            // "?" below covers values outside the enumeration.
            switch (status) {
                case Status::CannotOpenFile:
                    return "the file can't be opened";
                case Status::Failed:
                    return "failed";
                case Status::Preparing:
                    return "preparing";
                case Status::Uploading:
                    return "uploading";
                case Status::Received:
                    return "received by the camera";
                case Status::WaitingForCamera:
                    return "waiting for the camera";
                case Status::Succeeded:
                    return "done";
                case Status::NeedsDriver:
                    return "the USB driver is missing";
            }
            return "?";
        }();
        std::printf("%3d %%  %s\n", progress, text);
        // Output to a pipe or file is buffered, so without this the progress would arrive late and
        // in one lump.
        std::fflush(stdout);
    };
    return uvc::UVCCameraExtendZeruzezera::FirmwareUpgrade(camera.info, words[0], show)
               ? kDone
               : fail(kFailed, "the camera doesn't run the new firmware");
}

Result fetchLogs(Camera& camera, Words words) {
    const std::filesystem::path folder = words[0];
    std::error_code ignored;
    // Checked before the camera changes its mode, so a mistyped folder doesn't disturb it.
    if (!std::filesystem::is_directory(folder, ignored)) return fail(kFailed, words[0] + " is no folder");
    camera.extend.SwitchUsbClass(true);
    const bool reached = camera.extend.DownLoadLogFile(words[0]) == 0;
    // Switches back before the result is looked at; otherwise a failed download would leave the
    // camera in its other mode.
    camera.extend.SwitchUsbClass(false);
    if (!reached) return fail(kFailed, "the camera didn't come up in its other USB mode");
    if (!waitForReturn(camera.info)) return fail(kFailed, "the camera didn't come back; plug it in again");

    bool any = false;
    for (const char* name : uvc::simple_class::kLogFiles) {
        std::error_code error;
        const auto size = std::filesystem::file_size(folder / name, error);
        // A log that is missing or empty is passed over. On an error the size is the largest
        // number there is, so zero alone wouldn't catch it.
        if (error || size == 0) continue;
        std::printf("%s\t%ju bytes\n", (folder / name).c_str(), size);
        any = true;
    }
    // Reaching the camera isn't enough for success: at least one log must have content.
    return any ? kDone : fail(kFailed, "the camera handed out no logs");
}

}  // namespace camctl
