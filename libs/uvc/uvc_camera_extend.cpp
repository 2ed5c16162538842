#include "uvc/uvc_camera_extend.h"

#include "foundation/log.h"
#include "platform/devices/video_stream.h"
#include "uvc/audio_recorder.h"
#include "uvc/camera_connection.h"
#include "uvc/simple_class.h"
#include "uvc/speed_test.h"

namespace uvc {

using namespace std::chrono_literals;

/// A stream device has the path without the words before it in the display name.
static std::string streamPath(const UVCCameraInfo& camera) {
    for (const auto& device : platform::listVideoStreamDevices()) {
        if (device.name == camera.friendly_name && camera.display_name.ends_with(device.path))
            return device.path;
    }
    return {};
}

UVCCameraExtendZeruzezera::UVCCameraExtendZeruzezera(const UVCCameraInfo& info)
    : info_(info),
      camera_(std::make_unique<CameraConnection>("WinUVCCameraExtendZeruzezera", info)),
      usb_(std::make_unique<simple_class::Mode>()),
      speed_test_(std::make_unique<SpeedTest>(*usb_)) {}

UVCCameraExtendZeruzezera::~UVCCameraExtendZeruzezera() = default;

std::uint16_t UVCCameraExtendZeruzezera::GetProductId() const {
    return info_.pid;
}

static constexpr std::uint32_t lowBytes(int count) {
    return ~0U >> (32 - 8 * count);
}

bool UVCCameraExtendZeruzezera::GetNumber(Control control, int bytes, std::int32_t& value) {
    const auto reply = camera_->read(control);
    if (reply) value = static_cast<std::int32_t>(reply->get<std::uint32_t>(0) & lowBytes(bytes));
    return reply.has_value();
}

bool UVCCameraExtendZeruzezera::SetNumber(Control control, int bytes, std::int32_t value) {
    return camera_->write(control, Payload{}.put(0, static_cast<std::uint32_t>(value) & lowBytes(bytes)));
}

void UVCCameraExtendZeruzezera::SwitchUsbClass(bool simple_class) {
    if (simple_class) {
        SwitchToSimpleClassMode();
    } else if (usb_->begin()) {
        usb_->leave();
        usb_->end();
    }
}

// Speed test

bool UVCCameraExtendZeruzezera::StartUSBSpeedTest(std::int32_t seconds, SpeedReport report) {
    if (!usb_->begin()) {
        LOG_I() << "Please call StopUSBSpeedTest";
        return false;
    }
    SwitchToSimpleClassMode();
    LOG_I() << "Switch to Simple class mode is running";
    if (usb_->open(10, 5s)) {
        LOG_I() << "Switch to Simple class mode successful";
        if (speed_test_->start(seconds, std::move(report))) return true;
    }
    usb_->end();
    return false;
}

bool UVCCameraExtendZeruzezera::StopUSBSpeedTest(std::int32_t* speed) {
    if (speed) *speed = speed_test_->speed();
    speed_test_->stop();
    return true;
}

// Picture and sound without the program's own previewer

bool UVCCameraExtendZeruzezera::StartVideoCapture(OnSample on_sample) {
    StopVideoCapture();
    capture_ = platform::VideoStream::create();
    platform::VideoStreamConfig config{.name = info_.friendly_name, .path = streamPath(info_)};
    const bool running = capture_->configure(
                             config,
                             [on_sample = std::move(on_sample)](std::span<const std::byte> sample,
                                                                std::int64_t, std::int64_t) {
                                 if (on_sample) on_sample(sample);
                             },
                             [] {}) &&
                         capture_->connect() && capture_->start() == platform::VideoStreamStart::Success;
    if (!running) capture_.reset();
    return running;
}

bool UVCCameraExtendZeruzezera::StopVideoCapture() {
    if (!capture_) return false;
    capture_->stop();
    capture_.reset();
    return true;
}

bool UVCCameraExtendZeruzezera::StartAudioRecord(const std::string& file) {
    StopAudioRecord();
    recorder_ = AudioRecorder::start(file);
    return recorder_ != nullptr;
}

bool UVCCameraExtendZeruzezera::StopAudioRecord() {
    recorder_.reset();
    return true;
}

}  // namespace uvc
