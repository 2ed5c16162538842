/*
 * Answers for one simulated camera in whichever USB mode it is. A request takes the mutex, is
 * turned away if its plugging-in or the present mode doesn't fit, then meets the faults that are
 * set, and only after that reaches the part that holds the value. Commands are logged as text on
 * the way. advance() moves time on and restarts the parts after a new plugging-in. The mutex isn't
 * recursive, so a public method that locks must not be called with it held, while the private
 * helpers expect it held already.
 */
#include "camsim/camera.h"

#include <algorithm>
#include <utility>

#include "camsim/picture/film.h"
#include "platform/devices/standard_properties.h"

using namespace platform;
using simulated::PropertyHead;

namespace {

constexpr Guid kCameraSet = standard_property::kCameraControlSet;
constexpr Guid kPictureSet = standard_property::kVideoProcessingSet;
constexpr std::size_t kStandardLength = standard_property::kLength;
constexpr std::size_t kStandardValue = standard_property::kFirstValueAt;

/// The unit's letter, or 0 for another set.
char unitOf(const PropertyHead& property) {
    // Set and node have to agree: the second extension unit's set counts only with node 2, and
    // gives 'B'.
    for (std::uint32_t i = 0; i < 3; ++i) {
        if (property.set == kExtensionUnits[i] && property.node == i + 1) return static_cast<char>('A' + i);
    }
    return 0;
}

// Derives the id from the serial alone, so a camera keeps it from one run to the next. The fixed 4
// and a give it the form of a version 4 UUID, though nothing in it is random.
std::string makeUuid(const std::string& serial) {
    std::uint64_t hash = 1469598103934665603u;
    for (const char c : serial)
        hash = (hash ^ static_cast<std::uint8_t>(c)) * 1099511628211u;
    // Room for 32 digits, four dashes and the closing zero. The shifts and masks keep each group
    // at its width: hash >> 52 leaves 12 bits, which are three digits.
    char text[37];
    std::snprintf(text, sizeof text, "%08x-%04x-4%03x-a%03x-%012llx", static_cast<unsigned>(hash),
                  static_cast<unsigned>(hash >> 32 & 0xFFFF), static_cast<unsigned>(hash >> 8 & 0xFFF),
                  static_cast<unsigned>(hash >> 52),
                  static_cast<unsigned long long>(hash * 31 & 0xFFFFFFFFFFFF));
    return text;
}

}  // namespace

// The serial is needed twice, for itself and for the id, and so is copied; the firmware is used
// once and moved.
Camera::Camera(const Model& model, std::string serial, std::string firmware, int port)
    : parts_{.identity = {.model = model,
                          .serial = serial,
                          .uuid = makeUuid(serial),
                          .firmware = std::move(firmware),
                          .port = port}} {}

// Describes the camera as its present mode shows it: a microphone goes with the video mode, a
// folder and label with the disk mode. In the Away role both camera and usb are false.
simulated::CameraDescription Camera::description() {
    const std::lock_guard lock(mutex_);
    simulated::CameraDescription description{.serial = serial(),
                                             .friendlyName = std::string(parts_.identity.model.friendlyName),
                                             .plugging = parts_.bus.plugging(),
                                             .camera = parts_.bus.role() == Bus::Role::Video,
                                             .usb = parts_.bus.role() == Bus::Role::Vendor,
                                             .needsDriver = !parts_.usb.hasDriver,
                                             .port = parts_.identity.port};
    char path[160];
    // The port keeps two cameras of one model apart, whose paths would otherwise be equal: port 1
    // turns 2b3c4d5e into 2b3c4d5f.
    std::snprintf(
        path, sizeof path,
        "@device:pnp:\\\\?\\usb#vid_2e1a&pid_%04x&mi_00#7&%x&0&0000#{65e8773d-8f56-11d0-a3b9-00a0c9223196}"
        "\\global",
        parts_.identity.model.productId, 0x2b3c4d5e + parts_.identity.port);
    description.displayName = path;
    if (parts_.bus.role() == Bus::Role::Video)
        description.microphone = "Microphone (" + description.friendlyName + ")";
    if (parts_.bus.role() == Bus::Role::Disk) {
        description.disk = parts_.bus.diskFolder();
        description.diskLabel = parts_.bus.diskLabel();
    }
    return description;
}

int Camera::devices() {
    const std::lock_guard lock(mutex_);
    if (parts_.bus.role() == Bus::Role::Away) return 0;
    return parts_.bus.role() == Bus::Role::Video ? 2 : 1;  // The microphone is a device of its own.
}

// The names are the keys for faults and the log: selector 22 of unit A is "A22". Standard
// properties are told apart by elimination, with whatever is neither the power line nor id 10
// named as the tilt.
std::string Camera::nameOf(const PropertyHead& property) {
    if (const char unit = unitOf(property)) return unit + std::to_string(property.id);
    if (property.set == kPictureSet && property.id == kPowerLine) return "power_line";
    return property.id == 10 ? "pan_relative" : "tilt_relative";
}

std::string Camera::nameOf(int set, int control) {
    const StandardControl* found = findStandard(set, control);
    return found ? std::string(found->name) : "unknown";
}

Camera::Obstacle Camera::obstacle(const std::string& control) {
    const std::lock_guard lock(mutex_);
    Fault& fault = parts_.faults.change(control);
    // The late part counts once: with a delay of 50 ms and 200 ms late, the first request waits
    // 250 ms and the next 50.
    return {.delay = fault.delay + std::exchange(fault.late, {}),
            .silent = fault.hang || parts_.faults.of(control.substr(0, 1)).hang};
}

std::chrono::milliseconds Camera::beginRequest() {
    const std::lock_guard lock(mutex_);
    ++parts_.requests;
    return parts_.bus.requestTime;
}

// Asking for the length succeeds with kMoreData even while the control refuses or the camera is
// settling, because these are checked last. A caller can therefore learn the length and still fail
// on the read that follows.
Camera::Answer Camera::getProperty(std::uint64_t plugging, const PropertyHead& property, bool onlyLength) {
    const std::lock_guard lock(mutex_);
    if (!answers(plugging)) return {.result = device_result::kNotWorking};
    const char unit = unitOf(property);
    Answer answer;
    if (unit) {
        if (refuses(std::string(1, unit))) return {.result = device_result::kUnknownUnit};
        const auto selector = static_cast<int>(property.id);
        if (!parts_.units.lengthOf(unit, selector)) {
            // Selectors that the unit doesn't have are remembered by name, besides being refused.
            parts_.unknown.insert(nameOf(property));
            return {.result = device_result::kUnknownSelector};
        }
        answer.value = parts_.units.read(unit, selector, onlyLength);
    } else {
        answer = readStandardProperty(property);
        if (answer.result < 0) return answer;
    }
    const Fault fault = parts_.faults.of(nameOf(property));
    // A set length overrides the real one: the value is cut or filled up with zeros, and the
    // length reported is the changed one.
    if (fault.length) answer.value.resize(*fault.length);
    answer.length = answer.value.size();
    if (onlyLength) return {.result = device_result::kMoreData, .length = answer.length};
    if (fault.refuse || parts_.motion.settling()) return {.result = device_result::kFailed};
    return answer;
}

// Takes the value as a copy because a unit's selector has a fixed length: shorter data is filled
// up with zeros, longer data cut, before it is logged and written.
DeviceResult Camera::setProperty(std::uint64_t plugging, const PropertyHead& property, Bytes value) {
    const std::lock_guard lock(mutex_);
    if (!answers(plugging)) return device_result::kNotWorking;
    const char unit = unitOf(property);
    const auto selector = static_cast<int>(property.id);
    if (unit) {
        if (refuses(std::string(1, unit))) return device_result::kUnknownUnit;
        const auto length = parts_.units.lengthOf(unit, selector);
        if (!length) return device_result::kUnknownSelector;
        value.resize(*length);
        // Logged before the next check, so a command that the selector refuses, or that comes
        // while the camera settles, is in the log as well. One refused for the whole unit isn't.
        log(nameOf(property) + " " + toHex(value));
    }
    if (refuses(nameOf(property)) || parts_.motion.settling()) return device_result::kFailed;
    const bool accepted =
        unit ? parts_.units.write(unit, selector, value) : writeStandardProperty(property, value);
    return accepted ? device_result::kOk : device_result::kFailed;
}

// Knows the power line and the two relative moves, ids 10 and 11. Another id in a known set is an
// unknown selector, another set an unknown unit, so the caller can tell the two apart.
Camera::Answer Camera::readStandardProperty(const PropertyHead& property) const {
    const bool powerLine = property.set == kPictureSet && property.id == kPowerLine;
    const bool relative = property.set == kCameraSet && (property.id == 10 || property.id == 11);
    if (!powerLine && !relative) {
        const bool known = property.set == kPictureSet || property.set == kCameraSet;
        return {.result = known ? device_result::kUnknownSelector : device_result::kUnknownUnit};
    }
    // The parentheses make this a zeroed buffer of that length; in braces the number would be its
    // only byte. Places that aren't stored below stay zero.
    Answer answer{.value = Bytes(kStandardLength)};
    std::copy(property.set.begin(), property.set.end(), answer.value.begin());
    store(answer.value, 16, property.id);
    // A relative move has no lasting value and reads as 0.
    store(answer.value, kStandardValue, powerLine ? parts_.standard.get(kPicture, kPowerLine).value : 0);
    store(answer.value, 28, powerLine ? 2 : 0x10);
    store(answer.value, 32, powerLine ? 2 : 0x10);
    return answer;
}

// Data that is too short is turned down before anything is read or logged. Other values are logged
// first, even if the property then proves unknown.
bool Camera::writeStandardProperty(const PropertyHead& property, const Bytes& value) {
    if (value.size() < kStandardLength) return false;
    const auto wanted = load<std::int32_t>(value, kStandardValue);
    log(nameOf(property) + " " + std::to_string(wanted));
    if (property.set == kPictureSet && property.id == kPowerLine)
        return parts_.standard.set(*findStandard(kPicture, kPowerLine), {.value = wanted});
    if (property.set != kCameraSet || (property.id != 10 && property.id != 11)) return false;
    double& angle = property.id == 10 ? parts_.motion.wanted.yaw : parts_.motion.wanted.pitch;
    const double limit = property.id == 10 ? 1800 : 900;
    // Steps add to the angle already wanted, not to the one reached, so quick steps add up while
    // the gimbal is still moving. From a yaw of 1790 a step of 5 would give 1840 and is held at
    // 1800.
    angle = std::clamp(angle + wanted * 10.0, -limit, limit);
    return true;
}

// Also serves getControl and setControl as their check of plugging-in, control and faults. The
// power line is left out here and goes through getProperty and setProperty.
DeviceResult Camera::controlRange(std::uint64_t plugging, int set, int control, ControlRange& range) {
    const std::lock_guard lock(mutex_);
    if (!answers(plugging)) return device_result::kNotWorking;
    const StandardControl* found = findStandard(set, control);
    if (!found || control == kPowerLine) return device_result::kUnknownSelector;
    if (refuses(std::string(found->name))) return device_result::kFailed;
    range = found->range;
    return device_result::kOk;
}

DeviceResult Camera::getControl(std::uint64_t plugging, int set, int control, std::int32_t& value,
                                std::int32_t& flags) {
    ControlRange range;
    // Called before the lock below, since controlRange takes the same mutex. On failure value and
    // flags stay as the caller had them.
    const DeviceResult result = controlRange(plugging, set, control, range);
    if (result < 0) return result;
    const std::lock_guard lock(mutex_);
    if (parts_.motion.settling()) return device_result::kFailed;
    const StandardValues::Value current = parts_.standard.get(set, control);
    value = current.value;
    flags = current.automatic ? kControlAutomatic : kControlManual;
    return device_result::kOk;
}

DeviceResult Camera::setControl(std::uint64_t plugging, int set, int control, std::int32_t value,
                                std::int32_t flags) {
    ControlRange range;
    const DeviceResult result = controlRange(plugging, set, control, range);
    if (result < 0) return result;
    const std::lock_guard lock(mutex_);
    const bool automatic = flags & kControlAutomatic;
    // Reads as "zoom auto" or "zoom 200": the number is left out when the camera is to choose.
    // Logged before the settling check, so a command that comes too early still shows.
    log(nameOf(set, control) + (automatic ? " auto" : " " + std::to_string(value)));
    if (parts_.motion.settling()) return device_result::kFailed;
    const bool taken =
        parts_.standard.set(*findStandard(set, control), {.value = value, .automatic = automatic});
    return taken ? device_result::kOk : device_result::kFailed;
}

// Adds to the caller's list without clearing it. An entry with beginsPin opens a pin, and the
// formats after it belong to that pin until the next such entry, so their order matters.
DeviceResult Camera::pins(std::uint64_t plugging, std::vector<simulated::WirePinEntry>& pins) {
    const std::lock_guard lock(mutex_);
    if (!answers(plugging)) return device_result::kNotWorking;
    constexpr std::uint32_t kMjpg = 'M' | 'J' << 8 | 'P' << 16 | 'G' << 24;
    const auto add = [&](int width, int height, int fastest, int slowest = 24) {
        // Intervals count in units of 100 ns, so the fastest rate gives the smallest: 30 a second
        // is 333,333, and 24 is 416,666.
        pins.push_back({.capability = {.width = width,
                                       .height = height,
                                       .fourcc = kMjpg,
                                       .minFrameInterval = 10'000'000 / fastest,
                                       .maxFrameInterval = 10'000'000 / slowest}});
    };
    pins.push_back({.beginsPin = true});
    // Here the list ends after a single format at exactly 30 a second, without a still pin.
    if (parts_.usage.oneFormat) {
        add(1920, 1080, 30, 30);
        return device_result::kOk;
    }
    add(3840, 2160, 30);
    add(1920, 1080, 60);
    add(1280, 720, 60);
    // The sizes on offer follow the camera's functions, so a list read earlier can be out of date
    // once one is switched.
    if (parts_.units.function(13)) add(640, 360, 30);
    if (parts_.units.function(5)) {
        add(2176, 3840, 30);
        add(1088, 1920, 60);
        add(736, 1280, 60);
    }
    pins.push_back({.beginsPin = true, .category = VideoPin::Category::Still});
    add(1920, 1080, 30);
    return device_result::kOk;
}

// Only Success counts the stream, so endStream belongs to that result alone. A second stream is
// let in just with oneFormat, and its size and rate then replace those of the first.
VideoStreamStart Camera::beginStream(std::uint64_t plugging, PictureSize size, int fps) {
    const std::lock_guard lock(mutex_);
    if (!answers(plugging) || refuses("stream")) return VideoStreamStart::Error;
    if (parts_.usage.busy || (parts_.usage.streams > 0 && !parts_.usage.oneFormat))
        return VideoStreamStart::InUse;
    ++parts_.usage.streams;
    parts_.usage.footage.size = size;
    parts_.usage.fps = fps;
    return VideoStreamStart::Success;
}

void Camera::endStream() {
    const std::lock_guard lock(mutex_);
    // While another stream runs, size and rate stay; the last one to end clears them.
    if (--parts_.usage.streams > 0) return;
    parts_.usage.footage.size = {};
    parts_.usage.fps = 0;
}

// Hands out a copy, which the caller can use without the mutex.
Footage Camera::footage() {
    const std::lock_guard lock(mutex_);
    return parts_.usage.footage;
}

// Has no plugging-in to check, so the video mode alone decides. Each true needs one
// closeMicrophone, as they are counted.
bool Camera::openMicrophone() {
    const std::lock_guard lock(mutex_);
    if (parts_.bus.role() != Bus::Role::Video || refuses("microphone")) return false;
    ++parts_.usage.microphones;
    return true;
}

void Camera::closeMicrophone() {
    const std::lock_guard lock(mutex_);
    --parts_.usage.microphones;
}

bool Camera::isThere(std::uint64_t plugging) {
    const std::lock_guard lock(mutex_);
    return answers(plugging);
}

std::uint64_t Camera::plugging() {
    const std::lock_guard lock(mutex_);
    return parts_.bus.plugging();
}

View Camera::view() {
    const std::lock_guard lock(mutex_);
    // Motion supplies the view to start from; mirroring, turning, darkness and look are laid over
    // it from the units.
    View view = parts_.motion.view();
    view.mirrored = parts_.units.function(3);
    view.upsideDown = parts_.units.function(12);
    view.dark = parts_.units.privacy();
    view.look = parts_.units.look();
    return view;
}

// The bus goes first: if it has plugged the camera in anew, the parts restart before motion and
// units advance, which then go on from the fresh state and not from the old one.
void Camera::advance() {
    const std::lock_guard lock(mutex_);
    const std::uint64_t before = parts_.bus.plugging();
    parts_.bus.advance();
    if (parts_.bus.plugging() != before) parts_.restart();
    parts_.motion.advance(parts_.circumstances());
    parts_.units.advance();
}

ScriptResult Camera::run(const std::vector<std::string>& words) {
    // A stream that had to read its new scene itself would pause, and on a busy machine pass for a lost one.
    const PictureSize size = footage().size;
    std::shared_ptr<const Picture> still;
    for (const std::string_view word : words) {
        constexpr std::string_view kScene = "scene=/";
        if (size.width > 0 && word.starts_with(kScene))
            still = Film::still(word.substr(kScene.size() - 1), size);
    }
    const std::lock_guard lock(mutex_);
    ScriptResult result = runScript(parts_, words);
    // Set after the script has run, so this picture replaces whatever the script left there.
    if (still) parts_.usage.footage.still = std::move(still);
    return result;
}

// Data goes both ways: an outgoing request brings it, an incoming one gets it filled, and its size
// is the result. Outgoing requests are logged before the fault check, so refused ones show too.
// Faults and log name the request by its value, as "usb5" for 5.
int Camera::usbRequest(std::uint64_t plugging, int kind, int value, Bytes& data) {
    const std::lock_guard lock(mutex_);
    if (!parts_.bus.is(Bus::Role::Vendor, plugging)) return VendorUsb::kErrorNoDevice;
    const bool out = kind == VendorUsb::kOut;
    if (!out && kind != VendorUsb::kIn) return VendorUsb::kErrorPipe;
    const std::string name = "usb" + std::to_string(value);
    if (out) log(name + " " + toHex(data));
    if (refuses(name) || !parts_.usb.request(value, out, data)) return VendorUsb::kErrorPipe;
    return static_cast<int>(data.size());
}

// Takes all the data at once, so the result is the full size or an error, not a part of it.
int Camera::usbWrite(std::uint64_t plugging, std::span<const std::byte> data) {
    const std::lock_guard lock(mutex_);
    if (!parts_.bus.is(Bus::Role::Vendor, plugging)) return VendorUsb::kErrorNoDevice;
    parts_.usb.write(data);
    return static_cast<int>(data.size());
}

VendorUsb::Outgoing Camera::usbRead(std::uint64_t plugging, std::size_t size) {
    const std::lock_guard lock(mutex_);
    if (!parts_.bus.is(Bus::Role::Vendor, plugging)) return {.result = VendorUsb::kErrorNoDevice};
    return parts_.usb.read(size);
}

// Only the disk mode can be ejected, and the camera is then to come back in video mode. The parts
// restart once advance() sees the new plugging-in.
bool Camera::ejectDisk() {
    const std::lock_guard lock(mutex_);
    if (parts_.bus.role() != Bus::Role::Disk) return false;
    parts_.bus.comeBackAs(Bus::Role::Video, {});
    return true;
}

// Keeps the newest million commands by dropping the oldest, so a long run doesn't grow without
// end. The caller holds the mutex.
void Camera::log(std::string command) {
    constexpr std::size_t kMost = 1'000'000;
    if (parts_.commands.size() == kMost) parts_.commands.pop_front();
    parts_.commands.push_back(std::move(command));
}
