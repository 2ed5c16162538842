/*
 * Carries out requests for a camera's controls, properties and modes by asking its V4L2 node. For
 * range, get and set, a row of kControls gives the driver's id, the unit to convert by and the
 * separate control for the automatic mode. Properties take another path: the power line frequency
 * is an ordinary driver control, while other sets are looked up in units_ and go to an extension
 * unit through transfer. What transfer learns about lengths stays in driversLengths_, so a later
 * call for the same unit and selector starts from it.
 */
#include "platform/linux/devices/v4l2/camera_controls.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include <linux/usb/video.h>
#include <linux/uvcvideo.h>
#include <linux/videodev2.h>

#include "platform/devices/standard_properties.h"

namespace platform::v4l2 {
namespace {

using namespace device_result;

/// How the driver counts where it doesn't as we do.
enum class Unit { Same, ArcSeconds, TenthsOfMilliseconds };

// An automatic of 0 means that there is no such control; readMode, range and set test for it
// before they ask the driver. Exposure and Iris share V4L2_CID_EXPOSURE_AUTO, so changing the mode
// of one changes it for the other.
struct DriversControl {
    CameraControls::Control ours;
    std::uint32_t id;
    std::uint32_t automatic = 0;  ///< The control that lets the camera choose the value.
    Unit unit = Unit::Same;
};

// The driver has no control for the roll.
constexpr DriversControl kControls[] = {
    {CameraControl::Pan, V4L2_CID_PAN_ABSOLUTE, 0, Unit::ArcSeconds},
    {CameraControl::Tilt, V4L2_CID_TILT_ABSOLUTE, 0, Unit::ArcSeconds},
    {CameraControl::Zoom, V4L2_CID_ZOOM_ABSOLUTE},
    {CameraControl::Exposure, V4L2_CID_EXPOSURE_ABSOLUTE, V4L2_CID_EXPOSURE_AUTO, Unit::TenthsOfMilliseconds},
    {CameraControl::Iris, V4L2_CID_IRIS_ABSOLUTE, V4L2_CID_EXPOSURE_AUTO},
    {CameraControl::Focus, V4L2_CID_FOCUS_ABSOLUTE, V4L2_CID_FOCUS_AUTO},
    {VideoProcessing::Brightness, V4L2_CID_BRIGHTNESS},
    {VideoProcessing::Contrast, V4L2_CID_CONTRAST},
    {VideoProcessing::Saturation, V4L2_CID_SATURATION},
    {VideoProcessing::Sharpness, V4L2_CID_SHARPNESS},
    {VideoProcessing::WhiteBalance, V4L2_CID_WHITE_BALANCE_TEMPERATURE, V4L2_CID_AUTO_WHITE_BALANCE},
};

// Null for a control without a row, which the callers turn into kNotInDriver. Variants are
// compared, so a CameraControl and a VideoProcessing with the same number stay different.
const DriversControl* find(CameraControls::Control control) {
    const auto* found = std::ranges::find(kControls, control, &DriversControl::ours);
    return found == std::end(kControls) ? nullptr : found;
}

constexpr double kArcSecondsOfADegree = 3600;
constexpr double kTenthsOfMillisecondsOfASecond = 10'000;  // Our exposure is the seconds' power of two.

// Rounds to the nearest, halves away from zero. The clamp has to come first, or a large value
// would wrap: 1,000,000 degrees are 3,600,000,000 arc seconds, and become 2,147,483,647.
std::int32_t whole(double value) {
    return static_cast<std::int32_t>(std::lround(std::clamp<double>(value, INT32_MIN, INT32_MAX)));
}

// An exposure of 156 is 0.0156 seconds, whose binary logarithm is about -6.0, so it becomes -6.
// Values below 1 count as 1, since 0 has no logarithm, and give -13. An angle of 5400 arc seconds
// is 1.5 degrees and becomes 2.
std::int32_t toOurs(std::int32_t value, Unit unit) {
    if (unit == Unit::Same) return value;
    return whole(unit == Unit::ArcSeconds ? value / kArcSecondsOfADegree
                                          : std::log2(std::max(value, 1) / kTenthsOfMillisecondsOfASecond));
}

// Doesn't restore what toOurs has rounded away: an exposure of 200 reads as -6, and -6 is written
// as 10,000 / 64 = 156.25, so 156.
std::int32_t toDrivers(std::int32_t value, Unit unit) {
    if (unit == Unit::Same) return value;
    return whole(unit == Unit::ArcSeconds ? value * kArcSecondsOfADegree
                                          : std::ldexp(kTenthsOfMillisecondsOfASecond, value));
}

// On failure the value stays as the caller set it.
DeviceResult read(const VideoNode& node, std::uint32_t id, std::int32_t& value) {
    v4l2_control control{.id = id};
    if (!node.ask(VIDIOC_G_CTRL, control)) return lastFailure();
    value = control.value;
    return kOk;
}

DeviceResult write(const VideoNode& node, std::uint32_t id, std::int32_t value) {
    v4l2_control control{.id = id, .value = value};
    return node.ask(VIDIOC_S_CTRL, control) ? kOk : lastFailure();
}

/// A control of which the camera has no automatic mode is manual.
DeviceResult readMode(const VideoNode& node, std::uint32_t id, std::int32_t& flags) {
    flags = kControlManual;
    if (id == 0) return kOk;
    std::int32_t mode = 0;
    // A camera may lack the mode control although its row names one. That is no failure: the mode
    // stays manual.
    if (const DeviceResult result = read(node, id, mode); result < 0)
        return result == kUnknownSelector ? kOk : result;
    // The exposure's mode is a menu in which 0 and 3 are these two automatic modes and 1 is
    // manual, so the test for nonzero that suits the other switches would misread it.
    const bool automatic = id == V4L2_CID_EXPOSURE_AUTO
                               ? mode == V4L2_EXPOSURE_AUTO || mode == V4L2_EXPOSURE_APERTURE_PRIORITY
                               : mode != 0;
    if (automatic) flags = kControlAutomatic;
    return kOk;
}

// For a plain switch the bool itself is the value, 1 or 0. Only the exposure's menu needs its own
// values.
DeviceResult writeMode(const VideoNode& node, std::uint32_t id, bool automatic) {
    if (id != V4L2_CID_EXPOSURE_AUTO) return write(node, id, automatic);
    if (!automatic) return write(node, id, V4L2_EXPOSURE_MANUAL);
    // Most cameras have a fixed iris, and so only the first of these.
    const DeviceResult result = write(node, id, V4L2_EXPOSURE_APERTURE_PRIORITY);
    return result == kUnknownSelector ? write(node, id, V4L2_EXPOSURE_AUTO) : result;
}

DeviceResult readPowerLine(const VideoNode& node, CameraControls::Property& property) {
    // Set before the size is checked, so that a caller with too little room learns from kMoreData
    // how much to bring.
    property.length = standard_property::kLength;
    if (property.data.size() < property.length) return kMoreData;
    std::int32_t value = 0;
    const DeviceResult result = read(node, V4L2_CID_POWER_LINE_FREQUENCY, value);
    std::memcpy(&property.data[standard_property::kFirstValueAt], &value, sizeof value);
    return result;
}

DeviceResult writePowerLine(const VideoNode& node, std::span<const std::byte> record) {
    // Checked before the copy, which would otherwise read past the end of a short record.
    if (record.size() < standard_property::kLength) return kFailed;
    std::int32_t value = 0;
    std::memcpy(&value, &record[standard_property::kFirstValueAt], sizeof value);
    return write(node, V4L2_CID_POWER_LINE_FREQUENCY, value);
}

void appendRates(const VideoNode& node, v4l2_frmsize_discrete size, std::vector<StreamCapability>& modes) {
    v4l2_frmivalenum rate{.pixel_format = V4L2_PIX_FMT_MJPEG, .width = size.width, .height = size.height};
    // Counts in units of 100 nanoseconds: 1/30 of a second gives 10,000,000 / 30 = 333,333. The
    // 64-bit factor keeps the product from overflowing, and a denominator of 0 counts as 1 to
    // avoid a division by zero.
    const auto ticks = [](v4l2_fract time) {
        return std::int64_t{10'000'000} * time.numerator / std::max(time.denominator, 1u);
    };
    for (; node.ask(VIDIOC_ENUM_FRAMEINTERVALS, rate); ++rate.index) {
        const bool single = rate.type == V4L2_FRMIVAL_TYPE_DISCRETE;
        // A discrete rate has the same shortest and longest interval; a stepwise one becomes a
        // single entry that spans its range.
        modes.push_back({.width = static_cast<std::int32_t>(size.width),
                         .height = static_cast<std::int32_t>(size.height),
                         .fourcc = V4L2_PIX_FMT_MJPEG,
                         .minFrameInterval = ticks(single ? rate.discrete : rate.stepwise.min),
                         .maxFrameInterval = ticks(single ? rate.discrete : rate.stepwise.max)});
    }
}

}  // namespace

DeviceResult CameraControls::range(Control control, ControlRange& range) const {
    const DriversControl* found = find(control);
    if (!found) return kNotInDriver;
    v4l2_queryctrl limits{.id = found->id};
    if (!node_.ask(VIDIOC_QUERYCTRL, limits)) return lastFailure();
    v4l2_queryctrl mode{.id = found->automatic};
    // The row only says which control to ask for. The automatic mode is offered only if this
    // camera's driver answers for it.
    const bool canBeAutomatic = found->automatic != 0 && node_.ask(VIDIOC_QUERYCTRL, mode);
    // The driver's step has no meaning after a conversion, least of all on the logarithmic scale
    // of the exposure, so converted controls step by 1.
    range = {.min = toOurs(limits.minimum, found->unit),
             .max = toOurs(limits.maximum, found->unit),
             .step = found->unit == Unit::Same ? limits.step : 1,
             .defaultValue = toOurs(limits.default_value, found->unit),
             .capabilities = canBeAutomatic ? kControlAutomatic | kControlManual : kControlManual};
    return kOk;
}

DeviceResult CameraControls::get(Control control, Setting& setting) const {
    const DriversControl* found = find(control);
    if (!found) return kNotInDriver;
    std::int32_t value = 0;
    if (const DeviceResult result = read(node_, found->id, value); result < 0) return result;
    setting.value = toOurs(value, found->unit);
    return readMode(node_, found->automatic, setting.flags);
}

DeviceResult CameraControls::set(Control control, Setting setting) const {
    const DriversControl* found = find(control);
    if (!found) return kNotInDriver;
    // The value is ignored here, since the camera will choose it. Asking for this where the row
    // has no automatic control fails.
    if (setting.flags & kControlAutomatic)
        return found->automatic != 0 ? writeMode(node_, found->automatic, true) : kFailed;
    // A value is refused while the camera chooses it itself. The mode isn't read first: the driver may answer
    // from memory, while the camera has changed it since.
    const DeviceResult result = found->automatic != 0 ? writeMode(node_, found->automatic, false) : kOk;
    // Without a mode control there is nothing to switch off, so the value is written all the same.
    if (result != kOk && result != kUnknownSelector) return result;
    return write(node_, found->id, toDrivers(setting.value, found->unit));
}

DeviceResult CameraControls::getProperty(const PropertyAddress& address, Property& property) {
    if (address == standard_property::kPowerLineFrequency) return readPowerLine(node_, property);
    const auto unit = units_.find(address.set);
    if (unit == units_.end()) return kUnknownUnit;
    const UnitControl control(unit->second, address.id);
    const std::size_t room = property.data.size();
    // A caller without room asks just for the length. It comes from the camera, and kMoreData says
    // that the data is still to be fetched.
    if (room == 0) return readLength(control, property.length) ? kMoreData : lastFailure();
    const DeviceResult result = transfer(control, UVC_GET_CUR, property.data);
    // transfer leaves the data at the length the driver accepted. That is noted before the resize,
    // which cuts the data to the caller's room or fills it up with zeros.
    const std::size_t received = property.length = property.data.size();
    property.data.resize(room);
    if (result != kOk || received >= room) return result;
    // The end of a control that has outgrown the driver's length is out of reach.
    if (!readLength(control, property.length)) return lastFailure();
    // With room for 64 bytes and 32 received, a camera that now reports 48 gives kFailed and a
    // length of 48; one that reports 32 gives kOk.
    return property.length > received ? kFailed : kOk;
}

DeviceResult CameraControls::setProperty(const PropertyAddress& address, std::vector<std::byte> data) {
    if (address == standard_property::kPowerLineFrequency) return writePowerLine(node_, data);
    const auto unit = units_.find(address.set);
    return unit == units_.end() ? kUnknownUnit : transfer({unit->second, address.id}, UVC_SET_CUR, data);
}

bool CameraControls::query(UnitControl control, std::uint8_t request, std::span<std::byte> data) const {
    uvc_xu_control_query query{.unit = control.first,
                               .selector = control.second,
                               .query = request,
                               .size = static_cast<std::uint16_t>(data.size()),
                               .data = reinterpret_cast<std::uint8_t*>(data.data())};
    return node_.ask(UVCIOC_CTRL_QUERY, query);
}

bool CameraControls::readLength(UnitControl control, std::size_t& length) const {
    std::uint16_t answer = 0;
    // The answer to UVC_GET_LEN is two bytes long whatever the control, so this request needs no
    // search for the length.
    if (!query(control, UVC_GET_LEN, std::as_writable_bytes(std::span(&answer, 1)))) return false;
    length = answer;
    return true;
}

/// The driver takes only the length that the control had when it first saw it, and doesn't tell which that
/// was. It refuses the others without asking the camera, so trying them all costs little. What is written
/// may lose only zeros by that.
DeviceResult CameraControls::transfer(UnitControl control, std::uint8_t request,
                                      std::vector<std::byte>& data) {
    constexpr std::size_t kLongest = 1024;
    // Each attempt starts again from this copy, because a shorter one before it has cut the data.
    const std::vector<std::byte> given = data;
    // Bytes 5, 0, 0 may be sent as one byte but not as none, so shortest is 1. A read has nothing
    // to lose and starts at 0.
    std::size_t shortest = request == UVC_SET_CUR ? given.size() : 0;
    while (shortest > 0 && given[shortest - 1] == std::byte{0})
        --shortest;
    // A reference into the map, so the length at which the loop stops is kept for the next call.
    // The caller's size is only the first guess.
    std::size_t& length = driversLengths_.try_emplace(control, given.size()).first->second;
    // The first round tries the remembered length, and the following ones 1, 2, 3 and so on.
    for (std::size_t next = 1; next <= kLongest; length = next++) {
        if (length < shortest) continue;
        data = given;
        data.resize(length);
        if (query(control, request, data)) return kOk;
        // ENOBUFS is the refusal of the length. Other errors wouldn't go away with another length,
        // so they end the search.
        if (errno != ENOBUFS) return lastFailure();
    }
    return kFailed;
}

DeviceResult CameraControls::modes(std::vector<StreamCapability>& modes) const {
    v4l2_frmsizeenum size{.pixel_format = V4L2_PIX_FMT_MJPEG};
    for (; node_.ask(VIDIOC_ENUM_FRAMESIZES, size); ++size.index)
        appendRates(node_, size.discrete, modes);
    // The loop ends with a refused request, and EINVAL is how the driver says that the index is
    // past the last size. On another error, the modes found so far stay in the list.
    return errno == EINVAL ? kOk : lastFailure();
}

}  // namespace platform::v4l2
