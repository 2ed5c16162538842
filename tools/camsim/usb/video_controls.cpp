/*
 * Translates between the controls of the USB video class and the camera's own properties. A table
 * ties each standard control to an entity, a selector and a mask bit, and requests are looked up
 * in it; requests to extension units go to the camera's property sets almost unchanged.
 * controlsOf() tells which controls exist, for the descriptors, and passOn() carries out single
 * requests against the same table and addresses.
 */
#include "camsim/usb/video_controls.h"

#include <cmath>

#include <linux/usb/video.h>

#include "camsim/parts/extension_units.h"
#include "camsim/parts/standard_controls.h"
#include "platform/devices/standard_properties.h"

namespace usb {
namespace {

using namespace platform;
using namespace device_result;

/// What a field of a USB control holds of one of the camera's standard controls.
enum class Content { Value, ArcSeconds, ExposureTime, Automatic, ExposureMode };

// One number inside a control's data. A control with two numbers has two entries, laid out in the
// table's order: pan takes bytes 0 to 3 and tilt 4 to 7.
struct Field {
    Entity entity;
    std::uint8_t selector;
    int bit;  ///< In the entity's mask of controls.
    std::size_t size;
    std::string_view control;
    Content content = Content::Value;
};

/// Fields with the same selector lie behind each other.
constexpr Field kFields[] = {
    {kCameraTerminal, UVC_CT_AE_MODE_CONTROL, 1, 1, "exposure", Content::ExposureMode},
    {kCameraTerminal, UVC_CT_EXPOSURE_TIME_ABSOLUTE_CONTROL, 3, 4, "exposure", Content::ExposureTime},
    {kCameraTerminal, UVC_CT_FOCUS_ABSOLUTE_CONTROL, 5, 2, "focus"},
    {kCameraTerminal, UVC_CT_ZOOM_ABSOLUTE_CONTROL, 9, 2, "zoom"},
    {kCameraTerminal, UVC_CT_PANTILT_ABSOLUTE_CONTROL, 11, 4, "pan", Content::ArcSeconds},
    {kCameraTerminal, UVC_CT_PANTILT_ABSOLUTE_CONTROL, 11, 4, "tilt", Content::ArcSeconds},
    {kCameraTerminal, UVC_CT_ROLL_ABSOLUTE_CONTROL, 13, 2, "roll"},
    {kCameraTerminal, UVC_CT_FOCUS_AUTO_CONTROL, 17, 1, "focus", Content::Automatic},
    {kProcessingUnit, UVC_PU_BRIGHTNESS_CONTROL, 0, 2, "brightness"},
    {kProcessingUnit, UVC_PU_CONTRAST_CONTROL, 1, 2, "contrast"},
    {kProcessingUnit, UVC_PU_SATURATION_CONTROL, 3, 2, "saturation"},
    {kProcessingUnit, UVC_PU_SHARPNESS_CONTROL, 4, 2, "sharpness"},
    {kProcessingUnit, UVC_PU_WHITE_BALANCE_TEMPERATURE_CONTROL, 6, 2, "white_balance"},
    {kProcessingUnit, UVC_PU_POWER_LINE_FREQUENCY_CONTROL, 10, 1, "power_line"},
    {kProcessingUnit, UVC_PU_WHITE_BALANCE_TEMPERATURE_AUTO_CONTROL, 12, 1, "white_balance",
     Content::Automatic},
};

// Bits of the exposure mode, of which a value has exactly one while the resolution joins them.
constexpr std::int32_t kManualExposure = 1, kAperturePriority = 8;
constexpr double kArcSecondsOfADegree = 3600, kExposureTimeOfASecond = 10'000;

using Value = StandardValues::Value;

// The name must be in kStandard, because the result of the search is used without a look at the
// end.
const StandardControl& controlOf(const Field& field) {
    return *std::ranges::find(kStandard, field.control, &StandardControl::name);
}

DeviceResult get(VideoInput& camera, const StandardControl& control, Value& value) {
    // The power line frequency belongs to neither of the two control sets and is read as a
    // property record. It has no automatic mode, so that part of value stays untouched.
    if (control.number == kPowerLine) {
        Bytes record(standard_property::kLength);
        std::size_t length = 0;
        const DeviceResult result = camera.getProperty(standard_property::kPowerLineFrequency,
                                                       std::as_writable_bytes(std::span(record)), length);
        // Loaded even when the call failed; callers have to look at the result before they use the
        // value.
        value.value = load<std::int32_t>(record, standard_property::kFirstValueAt);
        return result;
    }
    std::int32_t flags = 0;
    const DeviceResult result = control.set == kCamera
                                    ? camera.get(CameraControl{control.number}, value.value, flags)
                                    : camera.get(VideoProcessing{control.number}, value.value, flags);
    value.automatic = flags == kControlAutomatic;
    return result;
}

// Mirrors get(): the same control takes the way of the property record, and the others carry the
// choice between automatic and manual in their flags.
DeviceResult set(VideoInput& camera, const StandardControl& control, Value value) {
    if (control.number == kPowerLine) {
        Bytes record(standard_property::kLength);
        store(record, standard_property::kFirstValueAt, value.value);
        return camera.setProperty(standard_property::kPowerLineFrequency, std::as_bytes(std::span(record)));
    }
    const std::int32_t flags = value.automatic ? kControlAutomatic : kControlManual;
    return control.set == kCamera ? camera.set(CameraControl{control.number}, value.value, flags)
                                  : camera.set(VideoProcessing{control.number}, value.value, flags);
}

// The camera counts angles in degrees and exposure as a power of two of a second; USB wants arc
// seconds and steps of 100 µs. A pan of 10 becomes 36,000, and an exposure of -5 becomes 10,000 /
// 32 = 312.5, rounded to 313.
std::int32_t toField(Content content, Value value) {
    switch (content) {
        case Content::ArcSeconds:
            return std::lround(value.value * kArcSecondsOfADegree);
        case Content::ExposureTime:
            return std::lround(std::ldexp(kExposureTimeOfASecond, value.value));
        case Content::Automatic:
            return value.automatic;
        case Content::ExposureMode:
            return value.automatic ? kAperturePriority : kManualExposure;
        default:
            return value.value;
    }
}

// Reverses toField() with rounding to the camera's whole steps: 313 has a logarithm of about
// -4.998 and gives -5 again. Fields that only switch the automatic keep the number from before.
Value fromField(Content content, std::int32_t number, Value before) {
    switch (content) {
        case Content::ArcSeconds:
            return {.value = static_cast<std::int32_t>(std::lround(number / kArcSecondsOfADegree))};
        case Content::ExposureTime:
            return {.value =
                        static_cast<std::int32_t>(std::lround(std::log2(number / kExposureTimeOfASecond)))};
        case Content::Automatic:
            return {.value = before.value, .automatic = number != 0};
        case Content::ExposureMode:
            // Every mode except manual counts as automatic, not just the one that toField()
            // reports.
            return {.value = before.value, .automatic = number != kManualExposure};
        default:
            return {.value = number};
    }
}

DeviceResult readField(VideoInput& camera, const Field& field, std::uint8_t request, std::int32_t& number) {
    const ControlRange& range = controlOf(field).range;
    // Only the current value is asked of the camera; limits, step and default come from the table.
    // Since automatic is off for the minimum alone, a switch gets 0 as its minimum and 1 for its
    // maximum, step and default.
    Value value{.value = range.defaultValue, .automatic = request != UVC_GET_MIN};
    if (request == UVC_GET_MIN) value.value = range.min;
    if (request == UVC_GET_MAX) value.value = range.max;
    if (request == UVC_GET_RES) value.value = range.step;
    const DeviceResult result = request == UVC_GET_CUR ? get(camera, controlOf(field), value) : kOk;
    number = toField(field.content, value);
    // A step between powers of two can't be converted: a step of 1 would come out as 20,000. The
    // finest unit is told instead.
    if (request == UVC_GET_RES && field.content == Content::ExposureTime) number = 1;
    // For the mode the resolution is a set of bits that tells which modes there are: 8 and 1 make
    // 9.
    if (request == UVC_GET_RES && field.content == Content::ExposureMode) number |= kManualExposure;
    return result;
}

DeviceResult writeField(VideoInput& camera, const Field& field, std::int32_t number) {
    Value before;
    // The camera takes number and automatic together while the host writes only one of them, so
    // the other is read first. If that fails, nothing is written.
    const DeviceResult result = get(camera, controlOf(field), before);
    return result < 0 ? result : set(camera, controlOf(field), fromField(field.content, number, before));
}

DeviceResult passOnStandard(VideoInput& camera, const ControlRequest& request, Bytes& data) {
    // Stands when no field matches, so an unknown entity or selector is reported as such.
    DeviceResult result = kUnknownSelector;
    std::size_t at = 0;
    for (const Field& field : kFields) {
        if (field.entity != request.entity || field.selector != request.selector) continue;
        std::int32_t number = 0;
        // Grows the data to hold this field; bytes that a short write lacks count as zero.
        data.resize(std::max(data.size(), at + field.size));
        if (request.request == UVC_SET_CUR) {
            std::memcpy(&number, &data[at], field.size);
            // The two bytes were copied into a zeroed number, which loses the sign: FF FF reads as
            // 65,535 and has to become -1.
            result = writeField(camera, field, field.size == 2 ? static_cast<std::int16_t>(number) : number);
        } else {
            result = readField(camera, field, request.request, number);
            std::memcpy(&data[at], &number, field.size);
        }
        // What earlier fields wrote stays in place: pan may have moved when tilt fails.
        if (result < 0) break;
        at += field.size;
    }
    return result;
}

// Selectors go through as property numbers, and the unit's place in the list gives both its set
// and its node, which counts from 1.
PropertyAddress addressOf(std::uint32_t unit, std::uint32_t selector) {
    return {.set = kExtensionUnits[unit], .id = selector, .node = unit + 1};
}

DeviceResult passOnToUnit(VideoInput& camera, const ControlRequest& request, Bytes& data) {
    const PropertyAddress address = addressOf(request.entity - kFirstExtensionUnit, request.selector);
    if (request.request == UVC_SET_CUR) return camera.setProperty(address, std::as_bytes(std::span(data)));
    std::size_t length = 0;
    // Asking with no room yields kMoreData and the length for a property that exists. Any other
    // result goes back as the answer.
    if (const DeviceResult result = camera.getProperty(address, {}, length); result != kMoreData)
        return result;
    if (request.request == UVC_GET_LEN) {
        data.resize(2);
        store(data, 0, static_cast<std::uint16_t>(length));
        return kOk;
    }
    // Limits, step and default aren't known for these properties, so those requests get data of
    // the right length without a question to the camera.
    data.resize(length);
    if (request.request != UVC_GET_CUR) return kOk;
    return camera.getProperty(address, std::as_writable_bytes(std::span(data)), length);
}

}  // namespace

ControlMasks controlsOf(VideoInput& camera) {
    ControlMasks masks;
    // Pan and tilt share a bit, which joining with OR sets just once.
    for (const Field& field : kFields)
        (field.entity == kCameraTerminal ? masks.cameraTerminal : masks.processingUnit) |= 1u << field.bit;
    for (std::uint32_t unit = 0; unit < masks.extensionUnits.size(); ++unit) {
        for (std::uint32_t bit = 0; bit < 32; ++bit) {
            std::size_t length = 0;
            // Bit 0 stands for selector 1, bit 31 for selector 32. Any result except
            // kUnknownSelector counts as a control, since a call without room can't succeed in the
            // plain sense.
            if (camera.getProperty(addressOf(unit, bit + 1), {}, length) != kUnknownSelector)
                masks.extensionUnits[unit] |= 1u << bit;
        }
    }
    return masks;
}

DeviceResult passOn(VideoInput& camera, const ControlRequest& request, Bytes& data) {
    // Answered alike for every control without asking the camera.
    if (request.request == UVC_GET_INFO) {
        // Without the last of these the driver would answer reads itself, with what was last written.
        data = {UVC_CONTROL_CAP_GET | UVC_CONTROL_CAP_SET | UVC_CONTROL_CAP_AUTOUPDATE};
        return kOk;
    }
    // Entities from 9 on, one for each set in kExtensionUnits, are units; all others go to the
    // table, which turns down those it doesn't list.
    const bool toUnit = request.entity >= kFirstExtensionUnit &&
                        request.entity < kFirstExtensionUnit + std::size(kExtensionUnits);
    return toUnit ? passOnToUnit(camera, request, data) : passOnStandard(camera, request, data);
}

}  // namespace usb
