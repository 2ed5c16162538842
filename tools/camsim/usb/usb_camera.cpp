/*
 * Plays the USB device for one camera: a loop takes the host's control requests, answers them or
 * passes them to the camera, and in between pushes on the pictures that are waiting. A stream of
 * pictures begins when the host commits to a mode and sound when it selects the audio setting;
 * both senders write to the same link. The modes are read once at the start and compared again and
 * again, and a difference ends the service.
 */
#include "camsim/usb/usb_camera.h"

#include <algorithm>

#include <linux/usb/ch9.h>
#include <linux/usb/video.h>

#include "camsim/usb/descriptors.h"
#include "camsim/usb/senders.h"
#include "camsim/usb/video_controls.h"
#include "foundation/number.h"
#include "platform/simulated/devices/simulated_video.h"

namespace usb {
namespace {

using namespace platform;
using namespace device_result;
using namespace std::chrono_literals;
using Control = simulated::UsbIpLink::Control;

/// Empty when the camera has gone.
std::vector<FrameSize> sizesOf(VideoInput& camera) {
    std::vector<VideoPin> pins;
    std::vector<FrameSize> sizes;
    if (camera.pins(pins) < 0) return sizes;
    for (const StreamCapability& mode : pins.front().capabilities.value()) {
        sizes.push_back({.width = static_cast<std::uint16_t>(mode.width),
                         .height = static_cast<std::uint16_t>(mode.height)});
        // From the fastest rate down, so that the intervals come out with the shortest first:
        // 166,666 for 60 and 333,333 for 30. Only those within the mode's own limits are kept.
        for (const std::uint32_t rate : {60, 50, 30, 25, 24}) {
            const std::uint32_t interval = 10'000'000 / rate;
            if (interval >= mode.minFrameInterval && interval <= mode.maxFrameInterval)
                sizes.back().intervals.push_back(interval);
        }
    }
    return sizes;
}

class UsbCamera {
public:
    UsbCamera(const simulated::CameraDescription& camera, VideoInput& input, Descriptor host)
        : camera_(camera), input_(input), link_(std::move(host)) {}

    void serve(const std::stop_token& stop) {
        while (link_.connected() && !stop.stop_requested() && isStillTheSame()) {
            // Waits for a request no longer than kLookEvery, so that pictures, the stop and a
            // changed camera get their turn even when the host is silent.
            if (const auto control = link_.receive(kLookEvery)) answer(*control);
            if (pictures_) pictures_->flush();
        }
    }

private:
    static constexpr auto kLookEvery = 50ms;

    bool isStillTheSame() {
        const auto now = std::chrono::steady_clock::now();
        // The modes are asked for at most once in 50 ms, however fast requests come in. The first
        // call always looks, so nothing is answered for a camera without modes.
        if (now < nextLook_) return true;
        nextLook_ = now + kLookEvery;
        return !sizes_.empty() && sizesOf(input_) == sizes_;
    }

    /// A camera that doesn't answer us doesn't answer the host.
    void answer(const Control& control) {
        constexpr std::uint8_t kOutOfRange = 4, kNoSuchControl = 6;
        Bytes data = control.data;
        const bool standard = (control.type & USB_TYPE_MASK) == USB_TYPE_STANDARD;
        const DeviceResult result = standard ? doStandard(control, data) : doForVideo(control, data);
        // Neither an answer nor a stall goes out, and the last error stays as it was.
        if (result == kTimedOut) return;
        // Kept for the host, which asks for the reason after a stall. It is set only after the
        // request was carried out, so a request for the error still reads the previous one.
        lastError_ = result >= 0 ? 0 : result == kFailed ? kOutOfRange : kNoSuchControl;
        // For a request that writes, data is what the host sent and must not go back to it.
        if (!(control.type & USB_DIR_IN)) data.clear();
        result < 0 ? link_.stall(control) : link_.answer(control, data);
    }

    DeviceResult doStandard(const Control& control, Bytes& data) {
        switch (control.request) {
            case USB_REQ_GET_DESCRIPTOR:
                // The upper byte is the type and the lower one the index: 0x0301 asks for text 1.
                data = descriptor(control.value >> 8, control.value & 0xFF);
                return data.empty() ? kFailed : kOk;
            case USB_REQ_GET_STATUS:
                data.resize(2);
                return kOk;
            case USB_REQ_CLEAR_FEATURE:  // This is how a host ends a stream over a bulk endpoint.
                if (control.index == (USB_DIR_IN | kPictureEndpoint)) pictures_.reset();
                return kOk;
            case USB_REQ_SET_INTERFACE:
                // Assigning to a jthread asks the old thread to stop and waits for it, so setting
                // 0 returns only when the sound has ended.
                if (control.index == kAudioStreaming)
                    sound_ = control.value != 0 ? sendSound(link_, camera_.serial) : std::jthread();
                return kOk;
            default:
                return kOk;
        }
    }

    Bytes descriptor(int type, int index) {
        constexpr char16_t kEnglish = 0x0409;
        const std::string& name = camera_.friendlyName;
        // Reads the four hexadecimal digits behind the word, so "vid_12ab" gives 0x12AB. Digits
        // that can't be read give 0.
        const auto idBehind = [&](std::string_view word) {
            const std::size_t at = camera_.displayName.find(word) + word.size();
            return text::number<std::uint16_t>(camera_.displayName.substr(at, 4), 16).value_or(0);
        };
        if (type == USB_DT_DEVICE) return deviceDescriptor(idBehind("vid_"), idBehind("pid_"));
        if (type == USB_DT_CONFIG) return configurationDescriptor(controls_, sizes_);
        if (type != USB_DT_STRING) return {};
        // Text 0 is the list of languages, here a single one. Every other index gets the camera's
        // name.
        return stringDescriptor(index == 0 ? std::u16string{kEnglish}
                                           : std::u16string(name.begin(), name.end()));
    }

    // The index holds the entity in its upper byte and the interface in its lower one. A bare
    // interface number therefore speaks to the interface itself, while 0x0500 means entity 5 of
    // the control interface and goes to the camera.
    DeviceResult doForVideo(const Control& control, Bytes& data) {
        const ControlRequest request{.request = control.request,
                                     .entity = static_cast<std::uint8_t>(control.index >> 8),
                                     .selector = static_cast<std::uint8_t>(control.value >> 8)};
        if (control.index == kVideoStreaming) return negotiate(request, data);
        if (control.index != kVideoControl) return passOn(input_, request, data);
        // The interface itself has one control that is answered, the reason for the last failure.
        data = {lastError_};
        return request.selector == UVC_VC_REQUEST_ERROR_CODE_CONTROL ? kOk : kUnknownSelector;
    }

    /// The host probes for a mode, and commits to it when it wants pictures.
    DeviceResult negotiate(const ControlRequest& request, Bytes& data) {
        constexpr std::size_t kLength = 48, kFormatAt = 2, kSizeAt = 3, kIntervalAt = 4,
                              kLongestPictureAt = 18, kPayloadAt = 22;
        if (request.request == UVC_SET_CUR) {
            // Numbers start at 1, and one outside the list is pulled to its nearest end. The list
            // has at least one entry here, since serve() goes no further without.
            sizeNumber_ = std::clamp<std::size_t>(load<std::uint8_t>(data, kSizeAt), 1, sizes_.size());
            interval_ = load<std::uint32_t>(data, kIntervalAt);
            return request.selector == UVC_VS_COMMIT_CONTROL ? beginPictures() : kOk;
        }
        // Reads of every kind get the same block with the current choice; before the host has
        // chosen, that is the first size at 333,333, or 30 pictures a second.
        const FrameSize& size = sizes_[sizeNumber_ - 1];
        data.resize(kLength);
        data[kFormatAt] = 1;
        data[kSizeAt] = static_cast<std::uint8_t>(sizeNumber_);
        store(data, kIntervalAt, interval_);
        store<std::uint32_t>(data, kLongestPictureAt, size.width * size.height);
        // The host is told the length at which PictureSender cuts its payloads, so the two must
        // stay the same number.
        store<std::uint32_t>(data, kPayloadAt, PictureSender::kPayload);
        return kOk;
    }

    DeviceResult beginPictures() {
        const FrameSize& size = sizes_[sizeNumber_ - 1];
        // emplace destroys the old sender first, so a stream still running ends before the new one
        // starts.
        const bool begun = pictures_.emplace(link_).start(
            {.reference = camera_.socket},
            {.width = size.width, .height = size.height, .frameInterval = interval_});
        return begun ? kOk : kFailed;
    }

    const simulated::CameraDescription camera_;
    VideoInput& input_;
    // Members are initialized in the order they are declared, so this and the controls must stay
    // behind input_, which they read.
    const std::vector<FrameSize> sizes_ = sizesOf(input_);
    const ControlMasks controls_ = controlsOf(input_);
    // Declared before the two senders, which hold references to it, so that it is destroyed after
    // them.
    simulated::UsbIpLink link_;
    std::chrono::steady_clock::time_point nextLook_;
    std::uint8_t lastError_ = 0;
    std::size_t sizeNumber_ = 1;
    std::uint32_t interval_ = 333'333;
    std::optional<PictureSender> pictures_;
    std::jthread sound_;
};

}  // namespace
}  // namespace usb

void serveAsUsbCamera(const platform::simulated::CameraDescription& camera, platform::Descriptor host,
                      const std::stop_token& stop) {
    // Owns the input for the whole of serve(), since UsbCamera keeps only a reference.
    std::shared_ptr<platform::VideoInput> input;
    if (platform::simulated::openCameraInput({.reference = camera.socket}, input) < 0) return;
    usb::UsbCamera(camera, *input, std::move(host)).serve(stop);
}
