/*
 * Puts a time limit on everything that is asked of a camera, so that a driver that hangs doesn't
 * hold up the caller. openInput opens the node and joins its controls with the request thread for
 * the camera's display name. The public methods then all come down to ask, which runs one request
 * on that thread, waits for kAnswerTime and copies the answer back. Requests hold shared pointers
 * to the controls and to their answer, so one that was given up can still finish without touching
 * the caller's memory.
 */
#include <algorithm>
#include <utility>

#include "platform/linux/devices/v4l2/camera_controls.h"
#include "platform/linux/devices/v4l2/request_thread.h"
#include "platform/linux/devices/v4l2/video.h"

namespace platform::v4l2 {
namespace {

constexpr std::chrono::seconds kAnswerTime{2};

/// A camera's controls with a limit to every wait.
class Input final : public VideoInput {
public:
    Input(std::shared_ptr<CameraControls> controls, std::shared_ptr<RequestThread> thread)
        : controls_(std::move(controls)), thread_(std::move(thread)) {}
    ~Input() override {
        // Moving the pointer leaves this object without a share in the controls, so a slow close
        // of the node doesn't block whoever destroys the input.
        thread_->post([closedThere = std::move(controls_)] {});  // Closing waits for a running request.
    }

    DeviceResult getProperty(const PropertyAddress& address, std::span<std::byte> data,
                             std::size_t& returned) override {
        // The caller's bytes go in with the request and are copied back whatever the result is.
        // After a timeout they are the same bytes as before.
        CameraControls::Property property{.data = {data.begin(), data.end()}};
        const DeviceResult result = ask(property, [address](auto& controls, auto& answer) {
            return controls.getProperty(address, answer);
        });
        std::ranges::copy(property.data, data.begin());
        returned = property.length;
        return result;
    }
    DeviceResult setProperty(const PropertyAddress& address, std::span<const std::byte> data) override {
        std::vector<std::byte> copy(data.begin(), data.end());
        return ask(copy,
                   [address](auto& controls, auto& value) { return controls.setProperty(address, value); });
    }

    DeviceResult range(CameraControl control, ControlRange& range) override {
        return rangeOf(control, range);
    }
    DeviceResult range(VideoProcessing control, ControlRange& range) override {
        return rangeOf(control, range);
    }
    DeviceResult get(CameraControl control, std::int32_t& value, std::int32_t& flags) override {
        return read(control, value, flags);
    }
    DeviceResult get(VideoProcessing control, std::int32_t& value, std::int32_t& flags) override {
        return read(control, value, flags);
    }
    DeviceResult set(CameraControl control, std::int32_t value, std::int32_t flags) override {
        return write(control, {.value = value, .flags = flags});
    }
    DeviceResult set(VideoProcessing control, std::int32_t value, std::int32_t flags) override {
        return write(control, {.value = value, .flags = flags});
    }

    DeviceResult pins(std::vector<VideoPin>& pins) override {
        std::vector<StreamCapability> modes;
        const DeviceResult result = ask(modes, [](auto& controls, auto& all) { return controls.modes(all); });
        // Success replaces the list by a single pin that has all modes. After a failure or a
        // timeout the caller's pins stay as they were.
        if (result >= 0) pins = {{.capabilities = std::move(modes)}};
        return result;
    }

private:
    using Control = CameraControls::Control;

    /// The request works on a copy of the value, since it may outlast this call.
    template <class Value, class Request>
    DeviceResult ask(Value& value, Request request) {
        // Begins as a failure with the caller's value. The request's own share of the pointer
        // keeps the pair alive when this call has already returned.
        const auto answer = std::make_shared<std::pair<DeviceResult, Value>>(device_result::kFailed, value);
        const auto work = [answer, request, controls = controls_] {
            answer->first = request(*controls, answer->second);
        };
        // After a timeout the other thread may still write to the answer, so it isn't read here
        // and the value stays unchanged.
        if (!thread_->run(work, kAnswerTime)) return device_result::kTimedOut;
        value = std::move(answer->second);
        return answer->first;
    }

    DeviceResult rangeOf(Control control, ControlRange& range) {
        return ask(range,
                   [control](auto& controls, auto& answer) { return controls.range(control, answer); });
    }
    DeviceResult read(Control control, std::int32_t& value, std::int32_t& flags) {
        // The caller's numbers are the starting point, so after a timeout the same ones are
        // written back.
        CameraControls::Setting setting{.value = value, .flags = flags};
        const DeviceResult result =
            ask(setting, [control](auto& controls, auto& answer) { return controls.get(control, answer); });
        value = setting.value;
        flags = setting.flags;
        return result;
    }
    DeviceResult write(Control control, CameraControls::Setting setting) {
        return ask(setting,
                   [control](auto& controls, auto& wanted) { return controls.set(control, wanted); });
    }

    std::shared_ptr<CameraControls> controls_;
    const std::shared_ptr<RequestThread> thread_;
};

}  // namespace

DeviceResult openInput(const UsbCamera& camera, std::shared_ptr<VideoInput>& input) {
    VideoNode node(camera.node);
    // errno must be read before another call can change it. Missing rights are told apart from a
    // node that is gone or broken, and in both cases the input is left untouched.
    if (!node)
        return errno == EACCES || errno == EPERM ? device_result::kAccessDenied : device_result::kNotWorking;
    input = std::make_shared<Input>(std::make_shared<CameraControls>(std::move(node), extensionUnits(camera)),
                                    RequestThread::of(camera.displayName));
    return device_result::kOk;
}

}  // namespace platform::v4l2
