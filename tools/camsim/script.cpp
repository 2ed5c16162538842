// What the command line asks of a camera, and changes on it.
#include <algorithm>
#include <charconv>
#include <cmath>

#include <nlohmann/json.hpp>

#include "camsim/camera.h"
#include "camsim/standard_controls.h"

using namespace platform;

namespace {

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

/// Values in the status word of A2: the first bit of each, and its highest value.
struct StatusValue {
    std::string_view name;
    int bit;
    int highest;
};
constexpr StatusValue kStatusValues[] = {
    {"click", 2, 7},   {"correction_exceeded", 6, 1}, {"rotation", 7, 3}, {"gimbal", 9, 3},
    {"flag13", 13, 1}, {"area_exception", 14, 1},     {"flag15", 15, 1}};

constexpr PictureSize kPictureSizes[] = {{3840, 2160}, {1920, 1080}, {1280, 720}, {640, 360},
                                         {2176, 3840}, {1088, 1920}, {736, 1280}};

}  // namespace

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
                                 {"format", {footage_.size.width, footage_.size.height, fps_}},
                                 {"microphone", microphones_ > 0},
                                 {"mode", mode_},
                                 {"yaw", std::lround(wanted_.yaw)},
                                 {"pitch", std::lround(wanted_.pitch)},
                                 {"roll", std::lround(wanted_.roll)},
                                 {"zoom", std::lround(wanted_.zoom)},
                                 {"moving", shown_ != goalOfMode()},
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
    if (const std::size_t dot = key.find('.'); dot != std::string::npos) {
        return setFault(key.substr(0, dot), key.substr(dot + 1), value);
    }
    if (key == "event") {
        events_.push_back(value);
        return true;
    }
    if (key == "firmware") {
        firmware_ = value;
        return !value.empty();
    }
    if (key == "people") {
        auto people = readPeople(value);
        if (!people) return false;
        scriptedPeople_ = std::move(people);
        target_.reset();
        return true;
    }
    if (key == "size") {
        PictureSize size;
        char more = 0;
        const bool valid = std::sscanf(value.c_str(), "%dx%d%c", &size.width, &size.height, &more) == 2 &&
                           std::ranges::find(kPictureSizes, size) != std::end(kPictureSizes);
        if (valid && streams_ > 0) footage_.size = size;
        return valid;
    }
    if (key == "scene") {
        footage_.scene = value;
        return true;
    }
    if (key == "chroma" && (value == "420" || value == "422")) {
        footage_.chroma = value == "420" ? Chroma::HalfBothWays : Chroma::HalfAcross;
        return true;
    }
    if (key == "usb_rate") {
        const auto rate = number<double>(value);
        if (rate && *rate > 0) usbRate_ = *rate;
        return rate && *rate > 0;
    }
    if (key == "clock") {
        const auto speed = number<double>(value);
        if (speed && *speed > 0) setClock(*speed);
        return speed && *speed > 0;
    }
    const auto numeric = number(value);
    if (numeric && *numeric >= 0 && (setSwitch(key, *numeric) || setState(key, *numeric))) return true;
    return setStandardHere(key, value) || setUnitHere(key, value);
}

bool Camera::setFault(const std::string& kind, const std::string& control, const std::string& value) {
    const auto numeric = number(value);
    if (!numeric || *numeric < 0) return false;
    Fault& fault = faults_[control];
    if (kind == "length") fault.length = static_cast<std::size_t>(*numeric);
    if (kind == "delay") fault.delay = *numeric;
    if (kind == "fail") fault.refuse = *numeric != 0;
    if (kind == "hang") fault.hang = *numeric != 0;
    return kind == "length" || kind == "delay" || kind == "fail" || kind == "hang";
}

bool Camera::setSwitch(const std::string& key, int value) {
    const std::pair<std::string_view, bool*> switches[] = {
        {"streaming", &scriptedStreaming_}, {"upgrading", &upgrading_},
        {"one_format", &oneFormat_},        {"driver", &driver_},
        {"strict", &strictImages_},         {"stale_mode", &staleMode_}};
    for (const auto& [name, place] : switches) {
        if (name != key || value > 1) continue;
        *place = value == 1;
        return true;
    }
    return false;
}

bool Camera::setState(const std::string& key, int value) {
    if (key == "privacy" && value <= 1) {
        kept('B', 15)[0] = kept('B', 15)[1] = static_cast<std::uint8_t>(value);
        return true;
    }
    if (key == "mode" && value <= 255) {
        changeMode(value);
        return true;
    }
    if (key == "status" && value <= 255) {
        scriptedStatus_ = value;
        return true;
    }
    for (const auto& [name, bit, highest] : kStatusValues) {
        if (name != key || value > highest) continue;
        flags_ = static_cast<std::uint16_t>((flags_ & ~(highest << bit)) | value << bit);
        return true;
    }
    return false;
}

void Camera::setClock(double speed) {
    const Time before = now();
    clockSpeed_ = speed;
    const Time jump = now() - before;  // Everything that waits keeps the time that it had left.
    for (Time* time : {&pluggedAt_, &modeSince_, &movedAt_, &maskUntil_})
        *time += jump;
    if (leaving_) leaving_->first += jump;
    if (arriving_) arriving_->first += jump;
    if (templateToApply_) templateToApply_->first += jump;
}

bool Camera::setStandardHere(const std::string& key, const std::string& value) {
    const auto numeric = number(value);
    for (const StandardControl& control : kStandard) {
        if (control.name != key) continue;
        if (!numeric || *numeric < control.range.min || *numeric > control.range.max) return false;
        storeStandard(control.set, control.number, *numeric, kControlManual);
        if (control.maskBit >= 0) changedHere(control.maskBit);
        return true;
    }
    return false;
}

bool Camera::setUnitHere(const std::string& key, const std::string& value) {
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
