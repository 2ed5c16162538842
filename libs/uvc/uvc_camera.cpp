/*
 * Carries out the camera's standard controls through its CameraConnection. Most methods only name
 * a control and leave the work to the templates, which read, write or range it inside a request.
 * Relative pan and tilt and the power line frequency go as raw property records instead, and the
 * shutter speed has a control of its own. Where the driver lacks roll, the templates turn to the
 * video mode. Some methods accept every result that isn't negative, others only kOk.
 */
#include "uvc/uvc_camera.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <memory>
#include <type_traits>

#include "foundation/log.h"
#include "platform/devices/standard_properties.h"
#include "uvc/camera_connection.h"
#include "uvc/capture_device.h"
#include "uvc/video_mode.h"

namespace uvc {
namespace {

using platform::CameraControl;
using platform::DeviceResult;
using platform::VideoInput;
using platform::VideoProcessing;
namespace device_result = platform::device_result;
using namespace platform::standard_property;

constexpr auto kAutomatic = platform::kControlAutomatic;
constexpr auto kManual = platform::kControlManual;

using PropertyRecord = Record<kLength>;

// Builds the head of a property request: the property set comes first, its id at 16, and at 20 a 2
// for writing or a 1 for reading. The same flags go into both the flags and the capabilities
// field. Values are left to the caller, and what nobody fills stays zero.
PropertyRecord propertyRecord(const platform::PropertyAddress& address, bool write, std::int32_t flags) {
    PropertyRecord record;
    return record.put(0, platform::storedOrder(address.set))
        .put(16, address.id)
        .put<std::uint32_t>(20, write ? 2 : 1)
        .put(kFlagsAt, flags)
        .put(kCapabilitiesAt, flags);
}

using Pair = UVCCameraZeruzezera::Pair;
constexpr std::int32_t kRelative = 0x10;

DeviceResult setPair(VideoInput& camera, const platform::PropertyAddress& address, Pair pair) {
    auto record = propertyRecord(address, true, kRelative);
    record.put(kFirstValueAt, pair.first).put(kSecondValueAt, pair.second);
    return camera.setProperty(address, record.bytes());
}

// Sends the same kind of record as setPair, but marked for reading, and lets the camera fill it
// in. The caller's pair changes only when the result is kOk.
DeviceResult getPair(VideoInput& camera, const platform::PropertyAddress& address, Pair& pair) {
    auto record = propertyRecord(address, false, kRelative);
    std::size_t returned = 0;
    const auto result = camera.getProperty(address, record.bytes(), returned);
    if (result == device_result::kOk) {
        pair = {record.get<std::int32_t>(kFirstValueAt), record.get<std::int32_t>(kSecondValueAt)};
    }
    return result;
}

void addFormat(std::vector<UVCMediaFormat>& formats, const platform::StreamCapability& capability,
               std::int64_t interval) {
    // Also keeps the division below from meeting a zero.
    if (interval <= 0) return;
    // Intervals count in units of 100 ns. Rounding matters: 10,000,000 / 166,667 is 59.9999, which
    // must become 60 and not 59.
    const auto fps = static_cast<std::int32_t>(std::lround(10'000'000.0 / static_cast<double>(interval)));
    // Size and rate alone make a duplicate. When two capabilities differ only in their fourcc, the
    // first one stays.
    const bool known = std::ranges::any_of(formats, [&](const UVCMediaFormat& format) {
        return format.width == capability.width && format.height == capability.height && format.fps == fps;
    });
    if (!known) formats.push_back({capability.width, capability.height, fps, capability.fourcc});
}

// Linux's driver has no way to a camera's roll, so there it travels with the video mode.
constexpr std::int32_t kMostRoll = 100;

DeviceResult getRollFromVideoMode(CameraConnection& connection, std::int32_t& value, std::int32_t& flags) {
    const auto roll = readRoll(connection);
    if (!roll) return device_result::kFailed;
    value = *roll;
    // The video mode tells only a value, so roll read this way is reported as manual.
    flags = kManual;
    return device_result::kOk;
}

template <class Number>
bool isRollOutOfReach(Number control, DeviceResult result) {
    // The type is compared as well as the number, because a VideoProcessing control may have the
    // same number as Roll. The cast lets the comparison compile for both enums.
    return std::is_same_v<Number, CameraControl> && control == static_cast<Number>(CameraControl::Roll) &&
           result == device_result::kNotInDriver;
}

/// `flags` of the result: of a camera control its abilities, of video processing its present mode.
template <class Number>
bool getRange(CameraConnection& connection, Number control, UVCControlRange& range) {
    const auto result = connection.request([&](VideoInput& camera) {
        platform::ControlRange limits;
        // With no limits there is nothing to report, so the caller's range stays untouched.
        if (const auto failure = camera.range(control, limits); failure < 0) return failure;
        std::int32_t value = 0;
        std::int32_t mode = 0;
        const auto answer = camera.get(control, value, mode);
        const bool showMode = std::is_same_v<Number, VideoProcessing> && answer == device_result::kOk;
        // The limits are stored even when the present value couldn't be read. The flags show the
        // mode only for video processing that answered kOk, and the capabilities otherwise.
        range = {limits.min,          limits.max, limits.step,
                 limits.defaultValue, value,      showMode ? mode : limits.capabilities};
        return answer;
    });
    if (!isRollOutOfReach(control, result)) return result >= 0;
    // The driver gives no limits for roll here, so fixed ones take their place: -100 to 100 in
    // steps of 1. Only the value and the flags are read from the camera.
    range = {.min = -kMostRoll, .max = kMostRoll, .step = 1};
    return getRollFromVideoMode(connection, range.value, range.flags) >= 0;
}

// Reads a control's value together with its mode flags. Roll that the driver doesn't offer comes
// from the video mode instead, so callers needn't know which way was taken.
template <class Number>
DeviceResult getMode(CameraConnection& connection, Number control, std::int32_t& value, std::int32_t& flags) {
    const auto result =
        connection.request([&](VideoInput& camera) { return camera.get(control, value, flags); });
    return isRollOutOfReach(control, result) ? getRollFromVideoMode(connection, value, flags) : result;
}

// The driver's numbers have 32 bits; the type of the caller's variable decides what they are
// converted to. On failure that variable keeps its value.
template <class Number, class T>
bool getValue(CameraConnection& connection, Number control, T& value) {
    std::int32_t number = 0;
    std::int32_t flags = 0;
    if (getMode(connection, control, number, flags) < 0) return false;
    value = static_cast<T>(number);
    return true;
}

template <class Number>
bool isAutomatic(CameraConnection& connection, Number control, bool& automatic) {
    std::int32_t value = 0;
    std::int32_t flags = 0;
    const auto result = getMode(connection, control, value, flags);
    // The variable changes only on kOk, so a start value given by the caller survives any other
    // result.
    if (result == device_result::kOk) automatic = (flags & kAutomatic) != 0;
    return result >= 0;
}

template <class Number>
DeviceResult setMode(CameraConnection& connection, Number control, std::int32_t value, std::int32_t flags) {
    const auto result =
        connection.request([&](VideoInput& camera) { return camera.set(control, value, flags); });
    if (!isRollOutOfReach(control, result)) return result;
    // The way through the video mode carries just the value, so the flags have no effect there.
    return writeRoll(connection, value) ? device_result::kOk : device_result::kFailed;
}

template <class Number>
bool setValue(CameraConnection& connection, Number control, std::int32_t value) {
    // Sending the manual flag along means that setting a value also takes the control out of
    // automatic mode.
    return setMode(connection, control, value, kManual) >= 0;
}

/// Manual mode keeps the value that the camera has just been using. Without that value nothing is sent.
template <class Number>
DeviceResult setAutomatic(CameraConnection& connection, Number control, bool automatic) {
    std::int32_t value = 0;
    std::int32_t flags = 0;
    if (!automatic) {
        // Stricter than getValue, which accepts every result that isn't negative: a value that
        // isn't certain would be written back as the manual setting.
        if (getMode(connection, control, value, flags) != device_result::kOk) return device_result::kFailed;
    }
    // For automatic mode nothing was read, so the value sent along is 0.
    return setMode(connection, control, value, automatic ? kAutomatic : kManual);
}

}  // namespace

UVCCameraZeruzezera::UVCCameraZeruzezera(const UVCCameraInfo& info)
    : info_(info), camera_(std::make_unique<CameraConnection>("WinUVCCameraZeruzezera", info)) {}

// Defined where the header of CameraConnection is included, since deleting one takes its full
// definition.
UVCCameraZeruzezera::~UVCCameraZeruzezera() = default;

// Pictures that the camera offers

bool UVCCameraZeruzezera::GetMediaFormatList(std::vector<UVCMediaFormat>& formats) {
    std::shared_ptr<VideoInput> camera;
    std::vector<platform::VideoPin> pins;
    // Looks the device up by its info instead of going through the CameraConnection. The caller's
    // list is cleared only after the pins are known, so a failure leaves it as it was.
    if (FindCaptureDevice(info_, camera) != device_result::kOk || camera->pins(pins) < 0) return false;

    formats.clear();
    // The first output pin of the capture category that lists capabilities is the only one used.
    // Without such a pin the list ends up empty and the call still succeeds.
    const auto pin = std::ranges::find_if(pins, [](const platform::VideoPin& candidate) {
        return candidate.output && candidate.category == platform::VideoPin::Category::Capture &&
               candidate.capabilities;
    });
    if (pin != pins.end()) {
        for (const auto& capability : *pin->capabilities) {
            if (capability.kind == platform::StreamCapability::Kind::Other) continue;
            // Only the two ends of the rates are listed, the slowest first: intervals of 333,333
            // and 166,667 give 30 and 60 fps, but not the rates between. When both intervals are
            // equal, addFormat keeps one entry.
            addFormat(formats, capability, capability.maxFrameInterval);
            addFormat(formats, capability, capability.minFrameInterval);
        }
    }
    LOG_I() << "support format count: " << formats.size();
    return true;
}

// Pan, tilt, roll and zoom

bool UVCCameraZeruzezera::SetPanTiltKs(Pair pan, Pair tilt) {
    // Both pairs go within one request, tilt only after pan was accepted. If tilt then fails, the
    // result is false although pan has already been sent.
    const auto result = camera_->request([&](VideoInput& camera) {
        const auto first = setPair(camera, kPanRelative, pan);
        return first == device_result::kOk ? setPair(camera, kTiltRelative, tilt) : first;
    });
    return result == device_result::kOk;
}

bool UVCCameraZeruzezera::GetPanTiltKs(Pair& pan, Pair& tilt) {
    // Read into locals first, so that the caller gets both pairs or neither.
    Pair newPan;
    Pair newTilt;
    const auto result = camera_->request([&](VideoInput& camera) {
        const auto first = getPair(camera, kPanRelative, newPan);
        return first == device_result::kOk ? getPair(camera, kTiltRelative, newTilt) : first;
    });
    if (result != device_result::kOk) return false;
    pan = newPan;
    tilt = newTilt;
    return true;
}

bool UVCCameraZeruzezera::GetPanTiltRange(UVCControlRange& pan, UVCControlRange& tilt) {
    // The result is true whatever the camera answers; a range whose limits can't be read stays as
    // the caller passed it.
    getRange(*camera_, CameraControl::Pan, pan);
    getRange(*camera_, CameraControl::Tilt, tilt);
    return true;
}

bool UVCCameraZeruzezera::SetPanTilt(std::int32_t pan, std::int32_t tilt) {
    // The two are independent here, unlike in SetPanTiltKs: tilt is sent even when pan was
    // refused.
    setValue(*camera_, CameraControl::Pan, pan);
    setValue(*camera_, CameraControl::Tilt, tilt);
    return true;
}

bool UVCCameraZeruzezera::GetZoomRange(UVCControlRange& range) {
    getRange(*camera_, CameraControl::Zoom, range);
    return true;
}

bool UVCCameraZeruzezera::GetZoom(std::int32_t& value) {
    return getValue(*camera_, CameraControl::Zoom, value);
}

bool UVCCameraZeruzezera::SetZoom(std::int32_t value) {
    return setValue(*camera_, CameraControl::Zoom, value);
}

bool UVCCameraZeruzezera::GetRollRange(UVCControlRange& range) {
    // Without roll in the driver this yields the fixed range of the video mode.
    getRange(*camera_, CameraControl::Roll, range);
    return true;
}

bool UVCCameraZeruzezera::GetRoll(std::int32_t& value) {
    return getValue(*camera_, CameraControl::Roll, value);
}

bool UVCCameraZeruzezera::SetRoll(std::int32_t value) {
    return setValue(*camera_, CameraControl::Roll, value);
}

// Focus

bool UVCCameraZeruzezera::GetFocusRange(UVCControlRange& range) {
    return getRange(*camera_, CameraControl::Focus, range);
}

bool UVCCameraZeruzezera::GetFocus(std::int32_t& value) {
    return getValue(*camera_, CameraControl::Focus, value);
}

bool UVCCameraZeruzezera::SetFocus(std::int32_t value) {
    return setValue(*camera_, CameraControl::Focus, value);
}

bool UVCCameraZeruzezera::GetAutoFocus(bool& automatic) {
    return isAutomatic(*camera_, CameraControl::Focus, automatic);
}

bool UVCCameraZeruzezera::EnableAutoFocus(bool automatic) {
    // Switching to manual first reads the present focus, so it fails when that can't be read. Only
    // kOk counts as done.
    const bool done = setAutomatic(*camera_, CameraControl::Focus, automatic) == device_result::kOk;
    if (!done) LOG_E() << "set " << (automatic ? "auto" : "manual") << " focus failed";
    return done;
}

// Exposure

bool UVCCameraZeruzezera::GetShutterSpeedList(std::vector<std::int32_t>& speeds) {
    // A fixed list in falling order; the camera isn't asked, so it says nothing about what a given
    // model supports.
    speeds = {8000, 6400, 5000, 4000, 3200, 2500, 2000, 1600, 1250, 1000, 800, 640, 500,
              400,  320,  240,  200,  160,  120,  100,  80,   60,   50,   40,  30};
    return true;
}

bool UVCCameraZeruzezera::SetShutterSpeed(std::int32_t value) {
    // Travels as a 16-bit number through the connection's own control access, not through the
    // CameraControl numbers that the other exposure methods use.
    return camera_->set<std::uint16_t>(control::kShutterSpeed, value);
}

bool UVCCameraZeruzezera::GetShutterSpeed(std::int32_t& value) {
    return camera_->get<std::uint16_t>(control::kShutterSpeed, value);
}

bool UVCCameraZeruzezera::EnableAutoExposure(bool automatic) {
    // A camera without an iris still exposes automatically.
    if (automatic && setAutomatic(*camera_, CameraControl::Iris, true) < 0) {
        LOG_E() << "set auto exposure failed";
    }
    // Exposure alone decides the result. Switching to manual leaves the iris as it is, because the
    // iris is touched only on the way to automatic.
    const bool done = setAutomatic(*camera_, CameraControl::Exposure, automatic) == device_result::kOk;
    if (!done) LOG_E() << "set " << (automatic ? "auto" : "manual") << " exposure failed";
    return done;
}

bool UVCCameraZeruzezera::GetAutoExposureFlag(bool& automatic) {
    return isAutomatic(*camera_, CameraControl::Exposure, automatic);
}

// Video processing

bool UVCCameraZeruzezera::SetPowerLineFrequency(std::int32_t value) {
    // kPowerLineFrequency is a property address, so it needs a record like those of pan and tilt,
    // but with the manual flag and a single value.
    auto record = propertyRecord(kPowerLineFrequency, true, kManual);
    record.put(kFirstValueAt, value);
    const auto result = camera_->request(
        [&](VideoInput& camera) { return camera.setProperty(kPowerLineFrequency, record.bytes()); });
    return result == device_result::kOk;
}

bool UVCCameraZeruzezera::GetPowerLineFrequency(std::int32_t& value) {
    auto record = propertyRecord(kPowerLineFrequency, false, kManual);
    std::size_t returned = 0;
    const auto result = camera_->request([&](VideoInput& camera) {
        return camera.getProperty(kPowerLineFrequency, record.bytes(), returned);
    });
    // The request fills the record in place, and the value is taken from it only after kOk.
    if (result == device_result::kOk) value = record.get<std::int32_t>(kFirstValueAt);
    return result == device_result::kOk;
}

bool UVCCameraZeruzezera::GetBrightnessRange(UVCControlRange& range) {
    return getRange(*camera_, VideoProcessing::Brightness, range);
}

bool UVCCameraZeruzezera::GetBrightness(std::int16_t& value) {
    // Brightness is signed, since it may lie below 0; the other video processing values here are
    // unsigned.
    return getValue(*camera_, VideoProcessing::Brightness, value);
}

bool UVCCameraZeruzezera::SetBrightness(std::int16_t value) {
    return setValue(*camera_, VideoProcessing::Brightness, value);
}

bool UVCCameraZeruzezera::GetContrastRange(UVCControlRange& range) {
    return getRange(*camera_, VideoProcessing::Contrast, range);
}

bool UVCCameraZeruzezera::GetContrast(std::uint16_t& value) {
    return getValue(*camera_, VideoProcessing::Contrast, value);
}

bool UVCCameraZeruzezera::SetContrast(std::uint16_t value) {
    return setValue(*camera_, VideoProcessing::Contrast, value);
}

bool UVCCameraZeruzezera::GetSaturationRange(UVCControlRange& range) {
    return getRange(*camera_, VideoProcessing::Saturation, range);
}

bool UVCCameraZeruzezera::GetSaturation(std::uint16_t& value) {
    return getValue(*camera_, VideoProcessing::Saturation, value);
}

bool UVCCameraZeruzezera::SetSaturation(std::uint16_t value) {
    return setValue(*camera_, VideoProcessing::Saturation, value);
}

bool UVCCameraZeruzezera::GetSharpnessRange(UVCControlRange& range) {
    return getRange(*camera_, VideoProcessing::Sharpness, range);
}

bool UVCCameraZeruzezera::GetSharpness(std::uint16_t& value) {
    return getValue(*camera_, VideoProcessing::Sharpness, value);
}

bool UVCCameraZeruzezera::SetSharpness(std::uint16_t value) {
    return setValue(*camera_, VideoProcessing::Sharpness, value);
}

bool UVCCameraZeruzezera::GetWhiteBalanceRange(UVCControlRange& range) {
    return getRange(*camera_, VideoProcessing::WhiteBalance, range);
}

bool UVCCameraZeruzezera::GetWhiteBalance(std::uint16_t& value) {
    return getValue(*camera_, VideoProcessing::WhiteBalance, value);
}

bool UVCCameraZeruzezera::SetWhiteBalance(std::uint16_t value) {
    // Goes out with the manual flag, so it also ends automatic white balance.
    return setValue(*camera_, VideoProcessing::WhiteBalance, value);
}

bool UVCCameraZeruzezera::GetAutoWhiteBalance(bool& automatic) {
    return isAutomatic(*camera_, VideoProcessing::WhiteBalance, automatic);
}

bool UVCCameraZeruzezera::SetAutoWhiteBalance(bool automatic) {
    // Accepts every result that isn't negative, while the switches for focus and exposure insist
    // on kOk.
    return setAutomatic(*camera_, VideoProcessing::WhiteBalance, automatic) >= 0;
}

// By number

bool UVCCameraZeruzezera::GetCameraControlRange(CameraControl control, UVCControlRange& range) {
    return getRange(*camera_, control, range);
}

bool UVCCameraZeruzezera::GetCameraControl(CameraControl control, std::int32_t& value, std::int32_t& flags) {
    // Passes the flags on as the driver gave them, so the caller has to pick out the automatic bit
    // itself.
    return getMode(*camera_, control, value, flags) >= 0;
}

bool UVCCameraZeruzezera::SetCameraControl(CameraControl control, std::int32_t value, std::int32_t flags) {
    // The caller chooses the mode here, while setters such as SetZoom always send the manual flag.
    // For roll that goes through the video mode, the flags are ignored.
    return setMode(*camera_, control, value, flags) >= 0;
}

}  // namespace uvc
