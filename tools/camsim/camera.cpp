#include "camsim/camera.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <filesystem>
#include <fstream>

#include <nlohmann/json.hpp>

#include "camsim/room.h"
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

constexpr int kCamera = simulated::kCameraControls;
constexpr int kPicture = simulated::kVideoProcessing;
constexpr std::int32_t kBoth = kControlAutomatic | kControlManual;

/// The system's own controls, with the bit by which the camera reports that it changed one itself.
struct StandardControl {
    std::string_view name;
    int set;
    int number;
    ControlRange range;
    int maskBit;
};
constexpr StandardControl kStandard[] = {
    {"pan", kCamera, 0, {-180, 180, 1, 0, kControlManual}, -1},
    {"tilt", kCamera, 1, {-90, 90, 1, 0, kControlManual}, -1},
    {"roll", kCamera, 2, {-100, 100, 1, 0, kControlManual}, -1},
    {"zoom", kCamera, 3, {100, 400, 1, 100, kControlManual}, -1},
    {"exposure", kCamera, 4, {-13, 0, 1, -6, kBoth}, 7},
    {"iris", kCamera, 5, {0, 100, 1, 50, kBoth}, -1},
    {"focus", kCamera, 6, {0, 100, 1, 50, kBoth}, 10},
    {"brightness", kPicture, 0, {0, 100, 1, 50, kControlManual}, 1},
    {"contrast", kPicture, 1, {0, 100, 1, 50, kControlManual}, 2},
    {"saturation", kPicture, 3, {0, 100, 1, 50, kControlManual}, 3},
    {"sharpness", kPicture, 4, {0, 100, 1, 50, kControlManual}, 4},
    {"white_balance", kPicture, 7, {2000, 10000, 50, 5000, kBoth}, 0},
    {"power_line", kPicture, 13, {0, 3, 1, 3, kControlManual}, 8},
};
constexpr int kPowerLine = 13;

const StandardControl* findStandard(int set, int number) {
    const auto found = std::ranges::find_if(kStandard, [&](const StandardControl& control) {
        return control.set == set && control.number == number;
    });
    return found == std::end(kStandard) ? nullptr : found;
}

/// The unit's letter and 0, or 0 for another set.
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

/// The whole text as a number.
template <class T = int>
std::optional<T> number(std::string_view text) {
    T value{};
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    if (error != std::errc() || end != text.data() + text.size() || text.empty()) return std::nullopt;
    return value;
}

std::optional<Bytes> fromHex(std::string_view text) {
    if (text.size() % 2 != 0) return std::nullopt;
    Bytes bytes;
    for (std::size_t i = 0; i < text.size(); i += 2) {
        unsigned byte = 0;
        const auto [end, error] = std::from_chars(text.data() + i, text.data() + i + 2, byte, 16);
        if (error != std::errc() || end != text.data() + i + 2) return std::nullopt;
        bytes.push_back(static_cast<std::uint8_t>(byte));
    }
    return bytes;
}

std::optional<std::vector<Person>> readPeople(const std::string& text) {
    std::vector<Person> people;
    for (std::size_t at = 0; at < text.size();) {
        const std::size_t end = std::min(text.find(';', at), text.size());
        Person p;
        int used = 0;
        const std::string part = text.substr(at, end - at);
        if (std::sscanf(part.c_str(), "%f,%f,%f,%f%n", &p.x, &p.y, &p.width, &p.height, &used) != 4 ||
            static_cast<std::size_t>(used) != part.size()) {
            return std::nullopt;
        }
        people.push_back(p);
        at = end + 1;
    }
    return people;
}

constexpr double kTurnPerSecond =
    2400;  // Tenths of a degree: the gimbal arrives long before a program looks again.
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
    if (model_.productId == 0) {
        description.displayName =
            "@device:sw:{860BB310-5D01-11D0-BD3B-00A0C911CE86}\\{B6FB98A8-05A4-49DC-99E4-11905FD7E26F}";
        return description;
    }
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
    return {.delay = std::chrono::milliseconds(fault.delay), .silent = fault.hang};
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
    const auto add = [&](int width, int height, int fastest) {
        pins.push_back({.capability = {.width = width,
                                       .height = height,
                                       .fourcc = kMjpg,
                                       .minFrameInterval = 10'000'000 / fastest,
                                       .maxFrameInterval = 10'000'000 / 24}});
    };
    pins.push_back({.beginsPin = true});
    if (model_.productId == 0 || oneFormat_) {
        add(1920, 1080, 30);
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

Camera::StreamStart Camera::beginStream(std::uint64_t plugging, int width, int height, int fps) {
    const std::lock_guard lock(mutex_);
    if (!answers(plugging) || faultOf("stream").refuse) return StreamStart::Refused;
    if (busy_ || (streams_ > 0 && !oneFormat_)) return StreamStart::InUse;
    ++streams_;
    streamFormat_ = {width, height, fps};
    return StreamStart::Ok;
}

void Camera::endStream() {
    const std::lock_guard lock(mutex_);
    if (--streams_ == 0) streamFormat_ = {};
}

bool Camera::openMicrophone() {
    const std::lock_guard lock(mutex_);
    if (bus_ != Bus::Video || model_.productId == 0 || faultOf("microphone").refuse) return false;
    ++microphones_;
    return true;
}

void Camera::closeMicrophone() {
    const std::lock_guard lock(mutex_);
    --microphones_;
}

bool Camera::isMuted() {
    const std::lock_guard lock(mutex_);
    return faultOf("microphone").hang;
}

bool Camera::isThere(std::uint64_t plugging) {
    const std::lock_guard lock(mutex_);
    return answers(plugging);
}

std::uint64_t Camera::plugging() {
    const std::lock_guard lock(mutex_);
    return plugging_;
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
              .brightness = standard(kPicture, 0).value,
              .contrast = standard(kPicture, 1).value,
              .saturation = standard(kPicture, 3).value};
    const Standard& white = standard(kPicture, 7);
    if (white.flags == kControlManual) view.warmth = std::clamp((white.value - 5000) / 50, -100, 100);
    if (model_.host) {
        // The window moves within what the lens sees at a zoom of 1.
        const double room = 2 * room::kHalfWidth * (1 - 1 / view.zoom);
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
    if (mode_ == Whiteboard) goal = {.yaw = -196, .pitch = 42, .zoom = 260};  // Where it hangs in the room.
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

std::string Camera::commands() {
    const std::lock_guard lock(mutex_);
    std::string text;
    for (const std::string& command : commands_)
        text += command + '\n';
    return text;
}

std::string Camera::state() {
    const std::lock_guard lock(mutex_);
    constexpr const char* kBusNames[] = {"unplugged", "camera", "vendor", "disk"};
    nlohmann::ordered_json state{{"serial", serial_},
                                 {"model", model_.friendlyName},
                                 {"product", model_.productId},
                                 {"firmware", firmware_},
                                 {"uuid", uuid_},
                                 {"bus", kBusNames[static_cast<int>(bus_)]},
                                 {"busy", busy_},
                                 {"streaming", streams_ > 0},
                                 {"format", streamFormat_},
                                 {"microphone", microphones_ > 0},
                                 {"mode", mode_},
                                 {"yaw", std::lround(wanted_.yaw)},
                                 {"pitch", std::lround(wanted_.pitch)},
                                 {"roll", std::lround(wanted_.roll)},
                                 {"zoom", std::lround(wanted_.zoom)},
                                 {"host_x", hostX_},
                                 {"host_y", hostY_},
                                 {"privacy", kept('B', 15)[0] == 1}};
    if (target_) state["target"] = *target_;
    for (const StandardControl& control : kStandard) {
        if (control.set == kCamera && control.number <= 3) continue;
        const Standard& current = standard(control.set, control.number);
        state["controls"][std::string(control.name)] = {{"value", current.value},
                                                        {"auto", current.flags == kControlAutomatic}};
    }
    for (const auto& [key, value] : values_)
        state["units"][key.first + std::to_string(key.second)] = toHex(value);
    return state.dump(2) + '\n';
}

bool Camera::set(const std::string& key, const std::string& value) {
    const std::lock_guard lock(mutex_);
    const auto numeric = number(value);
    const auto flag = numeric && (*numeric == 0 || *numeric == 1);

    if (const std::size_t dot = key.find('.'); dot != std::string::npos) {
        Fault& fault = faults_[key.substr(dot + 1)];
        const std::string kind = key.substr(0, dot);
        if (!numeric || *numeric < 0) return false;
        if (kind == "length") fault.length = static_cast<std::size_t>(*numeric);
        if (kind == "delay") fault.delay = *numeric;
        if (kind == "fail") fault.refuse = *numeric != 0;
        if (kind == "hang") fault.hang = *numeric != 0;
        return kind == "length" || kind == "delay" || kind == "fail" || kind == "hang";
    }
    if (key == "people") {
        auto people = readPeople(value);
        if (!people) return false;
        scriptedPeople_ = std::move(people);
        target_.reset();
        return true;
    }
    if (key == "event") {
        events_.push_back(value);
        return true;
    }
    if (key == "firmware") {
        firmware_ = value;
        return !value.empty();
    }

    const std::map<std::string, bool*> switches{
        {"streaming", &scriptedStreaming_}, {"upgrading", &upgrading_},
        {"one_format", &oneFormat_},        {"driver", &driver_},
        {"strict", &strictImages_},         {"stale_mode", &staleMode_}};
    if (const auto found = switches.find(key); found != switches.end()) {
        if (flag) *found->second = *numeric == 1;
        return flag;
    }
    if (key == "privacy") {
        if (flag) kept('B', 15)[0] = kept('B', 15)[1] = static_cast<std::uint8_t>(*numeric);
        return flag;
    }
    /// Places in the status word of A2: first bit and highest value.
    const std::map<std::string, std::pair<int, int>> places{
        {"click", {2, 7}},   {"correction_exceeded", {6, 1}}, {"rotation", {7, 3}}, {"gimbal", {9, 3}},
        {"flag13", {13, 1}}, {"area_exception", {14, 1}},     {"flag15", {15, 1}}};
    if (const auto found = places.find(key); found != places.end()) {
        const auto [bit, most] = found->second;
        if (!numeric || *numeric < 0 || *numeric > most) return false;
        flags_ = static_cast<std::uint16_t>((flags_ & ~(most << bit)) | *numeric << bit);
        return true;
    }
    if (key == "mode" || key == "status") {
        if (!numeric || *numeric < 0 || *numeric > 255) return false;
        if (key == "status") {
            scriptedStatus_ = *numeric;
        } else {
            modeBefore_ = std::exchange(mode_, *numeric);
            modeSince_ = now();
        }
        return true;
    }
    if (key == "clock") {
        const auto speed = number<double>(value);
        if (!speed || *speed <= 0) return false;
        const Time before = now();
        clockSpeed_ = *speed;
        const Time jump = now() - before;  // Everything that waits keeps the time that it had left.
        for (Time* time : {&pluggedAt_, &modeSince_, &movedAt_, &maskUntil_})
            *time += jump;
        if (leaving_) leaving_->first += jump;
        if (arriving_) arriving_->first += jump;
        if (templateToApply_) templateToApply_->first += jump;
        return true;
    }
    for (const StandardControl& control : kStandard) {
        if (control.name != key) continue;
        if (!numeric || *numeric < control.range.min || *numeric > control.range.max) return false;
        storeStandard(control.set, control.number, *numeric, kControlManual);
        if (control.maskBit >= 0) changedHere(control.maskBit);
        return true;
    }
    return changeUnitHere(key, value);
}

bool Camera::changeUnitHere(const std::string& key, const std::string& value) {
    const auto selector = number(std::string_view(key).substr(std::min<std::size_t>(1, key.size())));
    const auto bytes = fromHex(value);
    if (!selector || !bytes || !lengthOf(key[0], *selector)) return false;
    Bytes& current = kept(key[0], *selector);
    if (bytes->size() > current.size()) return false;
    const Bytes before = current;
    std::copy(bytes->begin(), bytes->end(), current.begin());
    reportChange(key[0], *selector, before);
    return true;
}
