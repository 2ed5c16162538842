// A camera that answers the vendor's commands with anything. What was read is also written back.
#include <algorithm>

#include "fuzz/support/fuzzer.h"
#include "uvc/capture_device.h"
#include "uvc/firmware_version.h"
#include "uvc/uvc_camera_extend.h"

namespace {

// What remains of the current input. It is global because FindCaptureDevice makes the devices
// itself; several AnsweringInput objects would go on reading from the same place.
std::string_view replies;

/// The next reply: a byte with its length, and then its bytes.
std::string_view nextReply() {
    // From "\x03abcd" this returns "abc" and leaves "d". A length beyond the end is clipped by
    // substr, and the prefix removed is counted from the clipped reply, so it never exceeds what
    // is there. The cast keeps lengths above 127 from turning negative.
    if (replies.empty()) return {};
    const auto length = static_cast<std::uint8_t>(replies.front());
    const std::string_view reply = replies.substr(1, length);
    replies.remove_prefix(1 + reply.size());
    return reply;
}

/// Whatever is asked, the next reply comes.
class AnsweringInput final : public platform::VideoInput {
    using Result = platform::DeviceResult;

    Result getProperty(const platform::PropertyAddress&, std::span<std::byte> data,
                       std::size_t& returned) override {
        // The size has to be worked out before nextReply moves on, so the question with empty data
        // and the call that follows it agree. It is twice the reply's length: a reply of 30 bytes
        // announces 60, and the rest of the buffer is zeros. With no input left, answers are all
        // zeros.
        returned = replies.empty() ? 60 : 2 * static_cast<std::uint8_t>(replies.front());
        if (data.empty()) return platform::device_result::kMoreData;
        const std::string_view reply = nextReply();
        std::ranges::fill(data, std::byte{});
        std::ranges::copy(std::as_bytes(std::span(reply)).first(std::min(reply.size(), data.size())),
                          data.begin());
        return platform::device_result::kOk;
    }
    Result setProperty(const platform::PropertyAddress&, std::span<const std::byte>) override {
        return platform::device_result::kOk;
    }
    Result range(platform::CameraControl, platform::ControlRange&) override { return kNone; }
    Result range(platform::VideoProcessing, platform::ControlRange&) override { return kNone; }
    Result get(platform::CameraControl, std::int32_t&, std::int32_t&) override { return kNone; }
    Result get(platform::VideoProcessing, std::int32_t&, std::int32_t&) override { return kNone; }
    Result set(platform::CameraControl, std::int32_t, std::int32_t) override { return kNone; }
    Result set(platform::VideoProcessing, std::int32_t, std::int32_t) override { return kNone; }
    Result pins(std::vector<platform::VideoPin>&) override { return kNone; }

    static constexpr Result kNone = platform::device_result::kFailed;
};

/// Reads something and writes it back.
template <class T>
void turnRound(uvc::UVCCameraExtendZeruzezera& camera, bool (uvc::UVCCameraExtendZeruzezera::*read)(T&),
               bool (uvc::UVCCameraExtendZeruzezera::*write)(const T&)) {
    // Only a value that was read successfully is written back, so the setter meets whatever the
    // reader lets through, not a default.
    T value{};
    if ((camera.*read)(value)) (camera.*write)(value);
}

/// Reads something.
template <class... T>
void ask(uvc::UVCCameraExtendZeruzezera& camera, bool (uvc::UVCCameraExtendZeruzezera::*read)(T&...)) {
    // The tuple gives each output parameter a value of its own, and apply hands them over as
    // references. This lets one template serve readers with any number of outputs.
    std::tuple<T...> values;
    std::apply([&](T&... value) { (camera.*read)(value...); }, values);
}

}  // namespace

/// Takes the place of the library's own.
platform::DeviceResult uvc::FindCaptureDevice(const UVCCameraInfo&,
                                              std::shared_ptr<platform::VideoInput>& input) {
    input = std::make_shared<AnsweringInput>();
    return platform::device_result::kOk;
}

std::vector<std::string> samples() {
    // The first byte picks the product, the rest are replies. Zeros make empty replies. "\x1e"
    // makes replies of 30 bytes, each with its length byte taking 31. In the last sample '1' is
    // 49, more than the 29 bytes left, so its only reply is cut short.
    return {std::string(1000, '\0'), std::string(1000, '\x1e'), "\x1f" + std::string(30, '1')};
}

void tryInput(std::string_view input) {
    if (input.empty()) return;
    using Camera = uvc::UVCCameraExtendZeruzezera;
    // A first byte of 31 gives 31 % 6 = 1, the product number after kFirstModel. An empty input
    // has no such byte and was turned away above.
    const auto product = static_cast<std::uint16_t>(uvc::product::kFirstModel + input.front() % 6);
    replies = input.substr(1);
    Camera camera({.friendly_name = "Camera", .display_name = "path", .pid = product});

    std::int32_t mode = 0;
    uvc::VideoModeAuxiliaryData details;
    if (camera.GetVideoMode(mode, details)) camera.SetVideoMode(mode, details);
    // The calls use up the replies one after another. Adding, removing or moving a call changes
    // which bytes all later ones get, and so what an input saved earlier exercises.
    turnRound(camera, &Camera::GetPresetInfo, &Camera::SetPresetInfo);
    turnRound(camera, &Camera::GetPresetRecord, &Camera::SetPresetRecord);
    turnRound(camera, &Camera::GetTrackForbiddenAreas, &Camera::SetTrackForbiddenAreas);
    turnRound(camera, &Camera::GetTrackAreaInfo, &Camera::SetTrackAreaInfo);
    turnRound(camera, &Camera::GetSerialNumber, &Camera::SetSerialNumber);
    turnRound(camera, &Camera::GetCurveData, &Camera::SetCurveData);
    uvc::UVCDeviceInfo device;
    if (camera.GetDeviceInfo(device)) uvc::ParseVersion("1.2.3.4_fac_build5", device.firmware_version);
    ask(camera, &Camera::GetDeviceInfoString);
    ask(camera, &Camera::GetDeviceStatus);
    ask(camera, &Camera::GetStreamFormat);
    ask(camera, &Camera::GetExtendFuncStatus);
    ask(camera, &Camera::GetGestureStatus);
    ask(camera, &Camera::GetTrackObjectsV1);
    ask(camera, &Camera::GetTrackObjects);
    ask(camera, &Camera::GetDrawBoxInfo);
    ask(camera, &Camera::GetPtzVersion);
    ask(camera, &Camera::GetGimbalStateA4);
    ask(camera, &Camera::GetPanTiltSpeed);
    ask(camera, &Camera::GetExposureCompensation);
    ask(camera, &Camera::GetImageTemplateInfo);
    ask(camera, &Camera::GetPresetSlotCount);
    ask(camera, &Camera::TransferCameraData);
    // These calls take arguments besides their output, so neither template fits them.
    uvc::UVCGimbalReply gimbal;
    camera.QueryGimbalA4(1, 2, gimbal);
    camera.SetGestureEnabled(1, true);
    std::string name;
    camera.GetImageTemplate(1, name);
    camera.IsFirmwareVersionAbove("v2.5.8.8_build1");
}
