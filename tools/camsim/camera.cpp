#include "camsim/camera.h"

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <fstream>

#include "camsim/picture/room.h"
#include "camsim/standard_controls.h"
#include "platform/system/simulated_pc.h"

using namespace platform;
using simulated::PropertyHead;

namespace {

constexpr Guid kUnits[] = {guid("{FAF1672D-B71B-4793-8C91-7B1C9B7F95F8}"),
                           guid("{E307E649-4618-A3FF-82FC-2D8B5F216773}"),
                           guid("{A8BD5DF2-1A98-474E-8DD0-D92672D194FA}")};
constexpr Guid kCameraSet = guid("{C6E13370-30AC-11D0-A18C-00A0C9118956}");
constexpr Guid kPictureSet = guid("{C6E13360-30AC-11D0-A18C-00A0C9118956}");
constexpr std::size_t kStandardLength = 40;
constexpr std::size_t kStandardValue = 24;

/// The unit's letter, or 0 for another set.
char unitOf(const PropertyHead& property) {
    for (std::uint32_t i = 0; i < 3; ++i) {
        if (property.set == kUnits[i] && property.node == i + 1) return static_cast<char>('A' + i);
    }
    return 0;
}

std::string makeUuid(const std::string& serial) {
    std::uint64_t hash = 1469598103934665603u;
    for (const char c : serial)
        hash = (hash ^ static_cast<std::uint8_t>(c)) * 1099511628211u;
    char text[37];
    std::snprintf(text, sizeof text, "%08x-%04x-4%03x-a%03x-%012llx", static_cast<unsigned>(hash),
                  static_cast<unsigned>(hash >> 32 & 0xFFFF), static_cast<unsigned>(hash >> 8 & 0xFFF),
                  static_cast<unsigned>(hash >> 52),
                  static_cast<unsigned long long>(hash * 31 & 0xFFFFFFFFFFFF));
    return text;
}

// Tenths of a degree: the gimbal arrives long before a program looks again.
constexpr double kTurnPerSecond = 2400;
constexpr double kZoomPerSecond = 600;

/// One step towards a place.
void approach(double& value, double wanted, double most) {
    value += std::clamp(wanted - value, -most, most);
}

}  // namespace

Camera::Camera(const Model& model, std::string serial, std::string firmware, int port)
    : model_(model),
      serial_(std::move(serial)),
      uuid_(makeUuid(serial_)),
      firmware_(std::move(firmware)),
      port_(port) {
    resetSettings();
    enterBus(Bus::Video);
    pluggedAt_ = now() - Time(60);  // It has been there for a while: its sound works at once.
}

Camera::Time Camera::now() const {
    return Time(Clock::now() - started_) * clockSpeed_;
}

std::filesystem::path Camera::diskFolder() const {
    return simulatedPc() / "disks" / std::string(1, static_cast<char>(simulated::kFirstDriveLetter + port_));
}

void Camera::leaveBus() {
    std::error_code ignored;
    if (bus_ == Bus::Disk) std::filesystem::remove_all(diskFolder(), ignored);
    bus_ = Bus::Away;
    leaving_.reset();
    arriving_.reset();
}

void Camera::enterBus(Bus bus) {
    bus_ = bus;
    if (bus == Bus::Disk) {
        std::error_code ignored;
        std::filesystem::create_directories(diskFolder() / "LOG", ignored);
        std::ofstream(diskFolder() / "LOG" / "COMMON.txt") << "firmware " << firmware_ << "\r\n";
    }
    plugging_ = static_cast<std::uint64_t>(Clock::now().time_since_epoch().count());
    pluggedAt_ = now();
    leaving_.reset();
    arriving_.reset();
    if (bus != Bus::Video) return;
    mode_ = modeBefore_ = 0;
    scriptedStatus_.reset();
    flags_ = 0;
    mask_ = 0;
    wanted_ = shown_ = {};
    panSpeed_ = tiltSpeed_ = 0;
    hostX_ = hostY_ = 32768;
    target_.reset();
}

simulated::CameraDescription Camera::description() {
    const std::lock_guard lock(mutex_);
    simulated::CameraDescription description{.serial = serial_,
                                             .friendlyName = std::string(model_.friendlyName),
                                             .plugging = plugging_,
                                             .camera = bus_ == Bus::Video,
                                             .usb = bus_ == Bus::Vendor && driver_,
                                             .port = port_};
    char path[160];
    std::snprintf(
        path, sizeof path,
        "@device:pnp:\\\\?\\usb#vid_2e1a&pid_%04x&mi_00#7&%x&0&0000#{65e8773d-8f56-11d0-a3b9-00a0c9223196}"
        "\\global",
        model_.productId, 0x2b3c4d5e + port_);
    description.displayName = path;
    if (bus_ == Bus::Video) description.microphone = "Microphone (" + description.friendlyName + ")";
    if (bus_ == Bus::Disk) description.disk = diskFolder();
    return description;
}

int Camera::devices() {
    const std::lock_guard lock(mutex_);
    if (bus_ == Bus::Away) return 0;
    return bus_ == Bus::Video && model_.productId != 0 ? 2 : 1;  // The microphone is a device of its own.
}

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
    const Fault fault = faultOf(control);
    return {.delay = std::chrono::milliseconds(fault.delay),
            .silent = fault.hang || faultOf(control.substr(0, 1)).hang};
}

Camera::Fault Camera::faultOf(const std::string& control) const {
    const auto found = faults_.find(control);
    return found == faults_.end() ? Fault{} : found->second;
}

Camera::Answer Camera::getProperty(std::uint64_t plugging, const PropertyHead& property, bool onlyLength) {
    const std::lock_guard lock(mutex_);
    if (!answers(plugging)) return {.result = device_result::kNotWorking};
    const char unit = unitOf(property);
    Answer answer;
    if (unit) {
        if (faultOf(std::string(1, unit)).refuse) return {.result = device_result::kUnknownUnit};
        const auto selector = static_cast<int>(property.id);
        if (!lengthOf(unit, selector)) return {.result = device_result::kUnknownSelector};
        answer = readUnit(unit, selector, onlyLength);
    } else {
        answer = readStandardProperty(property, onlyLength);
        if (answer.result < 0) return answer;
    }
    const Fault fault = faultOf(nameOf(property));
    if (fault.length) {
        answer.length = *fault.length;
        answer.value.resize(*fault.length);
    }
    if (onlyLength) return {.result = device_result::kMoreData, .length = answer.length};
    if (fault.refuse) return {.result = device_result::kFailed};
    return answer;
}

DeviceResult Camera::setProperty(std::uint64_t plugging, const PropertyHead& property, Bytes value) {
    const std::lock_guard lock(mutex_);
    if (!answers(plugging)) return device_result::kNotWorking;
    const char unit = unitOf(property);
    const auto selector = static_cast<int>(property.id);
    if (unit) {
        if (faultOf(std::string(1, unit)).refuse) return device_result::kUnknownUnit;
        const auto length = lengthOf(unit, selector);
        if (!length) return device_result::kUnknownSelector;
        value.resize(*length);
        log(nameOf(property) + " " + toHex(value));
    }
    if (faultOf(nameOf(property)).refuse) return device_result::kFailed;
    const bool accepted = unit ? writeUnit(unit, selector, value) : writeStandardProperty(property, value);
    return accepted ? device_result::kOk : device_result::kFailed;
}

Camera::Answer Camera::readStandardProperty(const PropertyHead& property, bool onlyLength) {
    const bool powerLine = property.set == kPictureSet && property.id == kPowerLine;
    const bool relative = property.set == kCameraSet && (property.id == 10 || property.id == 11);
    if (!powerLine && !relative) {
        const bool known = property.set == kPictureSet || property.set == kCameraSet;
        return {.result = known ? device_result::kUnknownSelector : device_result::kUnknownUnit};
    }
    Answer answer{.value = Bytes(kStandardLength), .length = kStandardLength};
    if (onlyLength) return answer;
    std::copy(property.set.begin(), property.set.end(), answer.value.begin());
    store(answer.value, 16, property.id);
    store(answer.value, kStandardValue, powerLine ? standard(kPicture, kPowerLine).value : 0);
    store(answer.value, 28, powerLine ? 2 : 0x10);
    store(answer.value, 32, powerLine ? 2 : 0x10);
    return answer;
}

bool Camera::writeStandardProperty(const PropertyHead& property, const Bytes& value) {
    if (value.size() < kStandardLength) return false;
    const auto wanted = load<std::int32_t>(value, kStandardValue);
    log(nameOf(property) + " " + std::to_string(wanted));
    if (property.set == kPictureSet && property.id == kPowerLine) {
        if (wanted < 0 || wanted > 3) return false;
        storeStandard(kPicture, kPowerLine, wanted, kControlManual);
        return true;
    }
    if (property.set != kCameraSet || (property.id != 10 && property.id != 11)) return false;
    double& angle = property.id == 10 ? wanted_.yaw : wanted_.pitch;
    const double limit = property.id == 10 ? 1800 : 900;
    angle = std::clamp(angle + wanted * 10.0, -limit, limit);
    return true;
}

DeviceResult Camera::controlRange(std::uint64_t plugging, int set, int control, ControlRange& range) {
    const std::lock_guard lock(mutex_);
    if (!answers(plugging)) return device_result::kNotWorking;
    const StandardControl* found = findStandard(set, control);
    if (!found || control == kPowerLine || faultOf(std::string(found->name)).refuse) {
        return device_result::kUnknownSelector;
    }
    range = found->range;
    return device_result::kOk;
}

DeviceResult Camera::getControl(std::uint64_t plugging, int set, int control, std::int32_t& value,
                                std::int32_t& flags) {
    ControlRange range;
    const DeviceResult result = controlRange(plugging, set, control, range);
    if (result < 0) return result;
    const std::lock_guard lock(mutex_);
    const Standard& current = standard(set, control);
    value = current.value;
    flags = current.flags;
    if (set == kCamera && control <= 3) {
        const double position[] = {wanted_.yaw / 10, wanted_.pitch / 10, wanted_.roll, wanted_.zoom};
        value = static_cast<std::int32_t>(std::lround(position[control]));
    }
    return device_result::kOk;
}

DeviceResult Camera::setControl(std::uint64_t plugging, int set, int control, std::int32_t value,
                                std::int32_t flags) {
    ControlRange range;
    const DeviceResult result = controlRange(plugging, set, control, range);
    if (result < 0) return result;
    const std::lock_guard lock(mutex_);
    const bool automatic = flags & kControlAutomatic;
    log(nameOf(set, control) + (automatic ? " auto" : " " + std::to_string(value)));
    if (automatic && !(range.capabilities & kControlAutomatic)) return device_result::kFailed;
    if (!automatic && (value < range.min || value > range.max)) return device_result::kFailed;
    if (automatic) value = standard(set, control).value;
    storeStandard(set, control, value, automatic ? kControlAutomatic : kControlManual);
    return device_result::kOk;
}

void Camera::storeStandard(int set, int control, std::int32_t value, std::int32_t flags) {
    if (set == kCamera && control == 0) wanted_.yaw = value * 10;
    if (set == kCamera && control == 1) wanted_.pitch = value * 10;
    if (set == kCamera && control == 2) wanted_.roll = value;
    if (set == kCamera && control == 3) wanted_.zoom = value;
    standard_[{set, control}] = {.value = value, .flags = flags};
}

Camera::Standard& Camera::standard(int set, int control) {
    const auto [place, isNew] = standard_.try_emplace({set, control});
    if (isNew) {
        const StandardControl& known = *findStandard(set, control);
        const bool automatic = known.range.capabilities & kControlAutomatic;
        place->second = {.value = known.range.defaultValue,
                         .flags = automatic ? kControlAutomatic : kControlManual};
    }
    return place->second;
}

DeviceResult Camera::pins(std::uint64_t plugging, std::vector<simulated::WirePinEntry>& pins) {
    const std::lock_guard lock(mutex_);
    if (!answers(plugging)) return device_result::kNotWorking;
    constexpr std::uint32_t kMjpg = 'M' | 'J' << 8 | 'P' << 16 | 'G' << 24;
    const auto add = [&](int width, int height, int fastest, int slowest = 24) {
        pins.push_back({.capability = {.width = width,
                                       .height = height,
                                       .fourcc = kMjpg,
                                       .minFrameInterval = 10'000'000 / fastest,
                                       .maxFrameInterval = 10'000'000 / slowest}});
    };
    pins.push_back({.beginsPin = true});
    if (oneFormat_) {
        add(1920, 1080, 30, 30);
        return device_result::kOk;
    }
    add(3840, 2160, 30);
    add(1920, 1080, 60);
    add(1280, 720, 60);
    if (function(13)) add(640, 360, 30);
    if (function(5)) {
        add(2176, 3840, 30);
        add(1088, 1920, 60);
        add(736, 1280, 60);
    }
    pins.push_back({.beginsPin = true, .category = VideoPin::Category::Still});
    add(1920, 1080, 30);
    return device_result::kOk;
}

VideoStreamStart Camera::beginStream(std::uint64_t plugging, PictureSize size, int fps) {
    const std::lock_guard lock(mutex_);
    if (!answers(plugging) || faultOf("stream").refuse) return VideoStreamStart::Error;
    if (busy_ || (streams_ > 0 && !oneFormat_)) return VideoStreamStart::InUse;
    ++streams_;
    footage_.size = size;
    fps_ = fps;
    return VideoStreamStart::Success;
}

void Camera::endStream() {
    const std::lock_guard lock(mutex_);
    if (--streams_ > 0) return;
    footage_.size = {};
    fps_ = 0;
}

Footage Camera::footage() {
    const std::lock_guard lock(mutex_);
    return footage_;
}

bool Camera::openMicrophone() {
    const std::lock_guard lock(mutex_);
    if (bus_ != Bus::Video || faultOf("microphone").refuse) return false;
    ++microphones_;
    return true;
}

void Camera::closeMicrophone() {
    const std::lock_guard lock(mutex_);
    --microphones_;
}

bool Camera::isThere(std::uint64_t plugging) {
    const std::lock_guard lock(mutex_);
    return answers(plugging);
}

std::uint64_t Camera::plugging() {
    const std::lock_guard lock(mutex_);
    return plugging_;
}

Look Camera::look() {
    Look look{.brightness = standard(kPicture, 0).value,
              .contrast = standard(kPicture, 1).value,
              .saturation = standard(kPicture, 3).value,
              .filter = kept('B', 22)[0]};
    const Standard& white = standard(kPicture, 7);
    if (white.flags == kControlManual) look.warmth = std::clamp((white.value - 5000) / 50, -100, 100);
    const double iso = std::max<int>(load<std::uint16_t>(kept('A', 25), 0), 1);
    const double shutter = std::max<int>(load<std::uint16_t>(kept('A', 29), 0), 1);
    look.exposure =
        kept('A', 30)[0] == 2 ? load<std::int16_t>(kept('A', 9), 0) / 100.0 : std::log2(iso / shutter);
    for (std::size_t i = 0; i < look.curve.size(); ++i)
        look.curve[i] = static_cast<std::uint8_t>(std::min(load<std::uint16_t>(curve_, i * 2) / 4, 255));
    return look;
}

View Camera::view() {
    const std::lock_guard lock(mutex_);
    View view{.yaw = shown_.yaw / 10,
              .pitch = shown_.pitch / 10,
              .roll = shown_.roll / 10,
              .zoom = shown_.zoom / 100,
              .mirrored = function(3),
              .upsideDown = function(12),
              .dark = kept('B', 15)[0] == 1,
              .look = look()};
    if (model_.host) {
        // The window moves within what the lens sees at a zoom of 1.
        const double room = 2 * kHalfWidth * (1 - 1 / view.zoom);
        constexpr double kDegrees = 57.29577951308232;
        view.yaw += std::atan((hostX_ / 65535.0 - 0.5) * room) * kDegrees;
        view.pitch -= std::atan((hostY_ / 65535.0 - 0.5) * room * 9 / 16) * kDegrees;
    }
    return view;
}

std::vector<Person> Camera::people() {
    if (scriptedPeople_) return *scriptedPeople_;
    View view{.yaw = shown_.yaw / 10, .pitch = shown_.pitch / 10, .zoom = shown_.zoom / 100};
    return room::peopleIn(view);
}

Camera::Position Camera::goalOfMode() {
    enum Mode { Whiteboard = 4, Overhead = 5, DeskView = 6 };
    Position goal = wanted_;
    if (mode_ == Whiteboard && footage_.scene == Footage::kRoom)
        goal = {.yaw = -196, .pitch = 42, .zoom = 260};  // Where it hangs in the room.
    if (mode_ == Overhead) goal.pitch = -700;
    if (mode_ == DeskView) goal.pitch = hostPitch_;
    if (kept('B', 15)[0] == 1) goal.pitch = -900;  // Privacy
    return goal;
}

void Camera::advance() {
    const std::lock_guard lock(mutex_);
    const Time time = now();
    const double passed = (time - movedAt_).count();
    movedAt_ = time;

    if (leaving_ && time >= leaving_->first) {
        const Bus next = leaving_->second;
        leaveBus();
        arriving_ = {time + Time(2.5), next};
    }
    if (arriving_ && time >= arriving_->first) enterBus(arriving_->second);

    wanted_.yaw = std::clamp(wanted_.yaw + panSpeed_ * passed, -1800.0, 1800.0);
    wanted_.pitch = std::clamp(wanted_.pitch + tiltSpeed_ * passed, -900.0, 900.0);
    const Position goal = goalOfMode();
    approach(shown_.yaw, goal.yaw, kTurnPerSecond * passed);
    approach(shown_.pitch, goal.pitch, kTurnPerSecond * passed);
    approach(shown_.roll, goal.roll, kTurnPerSecond * passed);
    approach(shown_.zoom, goal.zoom, kZoomPerSecond * passed);

    if (mask_ && time >= maskUntil_) mask_ = 0;
    if (templateToApply_ && time >= templateToApply_->first) {
        for (const auto& [control, value] : templates_[templateToApply_->second])
            standard_[control] = value;
        templateToApply_.reset();
    }
}

void Camera::unplug() {
    const std::lock_guard lock(mutex_);
    leaveBus();
}

void Camera::plug() {
    const std::lock_guard lock(mutex_);
    if (bus_ == Bus::Video) return;
    leaveBus();
    enterBus(Bus::Video);
}

void Camera::setBusy(bool busy) {
    const std::lock_guard lock(mutex_);
    busy_ = busy;
}

void Camera::log(std::string command) {
    constexpr std::size_t kMost = 1'000'000;
    if (commands_.size() == kMost) commands_.pop_front();
    commands_.push_back(std::move(command));
}
