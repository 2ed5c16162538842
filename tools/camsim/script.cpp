/*
 * Turns the words of a command into a look at a simulated camera or a change to it, and returns
 * success with text to print. runScript() picks the verb; state() and commands() only read, while
 * "set" walks through key=value pairs. Each pair is offered to one setter after another until one
 * returns true, so a setter must return false for keys it doesn't know. The first pair that nobody
 * takes ends the command, and the changes before it stay.
 */
#include "camsim/script.h"

#include <algorithm>
#include <cmath>

#include <nlohmann/json.hpp>

#include "camsim/parts/camera_parts.h"
#include "foundation/number.h"

namespace {

// Reads "x,y,width,height" groups parted by semicolons. Empty text gives an empty list, which
// means nobody, while a malformed group gives no list at all. One semicolon at the end is
// accepted.
std::optional<std::vector<Person>> readPeople(const std::string& text) {
    std::vector<Person> people;
    for (std::size_t at = 0; at < text.size();) {
        const std::size_t end = std::min(text.find(';', at), text.size());
        Person p;
        int used = 0;
        const std::string part = text.substr(at, end - at);
        // %n stores how many characters were used and isn't counted in the result. Comparing it
        // with the length refuses trailing text: "0,0,1,1x" uses 7 of its 8 characters.
        if (std::sscanf(part.c_str(), "%f,%f,%f,%f%n", &p.x, &p.y, &p.width, &p.height, &used) != 4 ||
            static_cast<std::size_t>(used) != part.size()) {
            return std::nullopt;
        }
        people.push_back(p);
        // After the last group this lies beyond the text, which ends the loop.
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
// The highest value also serves as the mask of its field, so it must be one less than a power of
// two, and the fields mustn't overlap. Rotation, for example, takes bits 7 and 8.
constexpr StatusValue kStatusValues[] = {
    {"click", 2, 7},   {"correction_exceeded", 6, 1}, {"rotation", 7, 3}, {"gimbal", 9, 3},
    {"flag13", 13, 1}, {"area_exception", 14, 1},     {"flag15", 15, 1}};

// setSize() accepts exactly these; the last three are upright.
constexpr PictureSize kPictureSizes[] = {{3840, 2160}, {1920, 1080}, {1280, 720}, {640, 360},
                                         {2176, 3840}, {1088, 1920}, {736, 1280}};

std::string commands(const CameraParts& camera) {
    std::string text;
    for (const std::string& command : camera.commands)
        text += command + '\n';
    return text;
}

std::string state(const CameraParts& camera) {
    // Indexed by the number of the bus role, so the order must follow that enum.
    constexpr const char* kBusNames[] = {"unplugged", "camera", "vendor", "disk"};
    // The ordered kind of JSON keeps the keys as they are listed here instead of sorting them.
    nlohmann::ordered_json state{
        {"serial", camera.identity.serial},
        {"model", camera.identity.model.friendlyName},
        {"product", camera.identity.model.productId},
        {"firmware", camera.identity.firmware},
        {"image_md5", camera.usb.imageDigest()},
        {"uuid", camera.identity.uuid},
        {"bus", kBusNames[static_cast<int>(camera.bus.role())]},
        {"busy", camera.usage.busy},
        {"streaming", camera.usage.streams > 0},
        {"format", {camera.usage.footage.size.width, camera.usage.footage.size.height, camera.usage.fps}},
        {"microphone", camera.usage.microphones > 0},
        {"mode", camera.motion.mode()},
        {"yaw", std::lround(camera.motion.wanted.yaw)},
        {"pitch", std::lround(camera.motion.wanted.pitch)},
        {"roll", std::lround(camera.motion.wanted.roll)},
        {"zoom", std::lround(camera.motion.wanted.zoom)},
        {"moving", camera.motion.moving(camera.circumstances())},
        {"host_x", camera.motion.window.x},
        {"host_y", camera.motion.window.y},
        {"privacy", camera.units.privacy()},
        {"requests", camera.requests},
        {"unknown", camera.unknown}};
    // The key is missing from the output when there is no target.
    if (const auto target = camera.motion.target()) state["target"] = *target;
    for (const StandardControl& control : kStandard) {
        if (StandardValues::isPosition(control.set, control.number)) continue;
        const StandardValues::Value current = camera.standard.get(control.set, control.number);
        state["controls"][std::string(control.name)] = {{"value", current.value},
                                                        {"auto", current.automatic}};
    }
    for (const auto& [key, value] : camera.units.values())
        state["units"][key.first + std::to_string(key.second)] = toHex(value);
    return state.dump(2) + '\n';
}

// Each of these changes the camera as if on the camera itself. False when it knows no such key, or the value
// makes no sense.

bool setFault(CameraParts& camera, const std::string& key, int value) {
    // Only the first dot counts: "delay.usb_in" is a delay for the control usb_in, and whatever
    // follows that dot belongs to the name.
    const std::size_t dot = key.find('.');
    if (dot == std::string::npos) return false;
    const std::string kind = key.substr(0, dot);
    Fault& fault = camera.faults.change(key.substr(dot + 1));
    if (kind == "length") fault.length = static_cast<std::size_t>(value);
    if (kind == "delay") fault.delay = std::chrono::milliseconds(value);
    if (kind == "late") fault.late = std::chrono::milliseconds(value);
    if (kind == "fail") fault.refuse = value != 0;
    if (kind == "hang") fault.hang = value != 0;
    return kind == "length" || kind == "delay" || kind == "late" || kind == "fail" || kind == "hang";
}

bool setSwitch(CameraParts& camera, const std::string& key, int value) {
    // The table points straight at the camera's fields, so a new switch needs only an entry here.
    const std::pair<std::string_view, bool*> switches[] = {
        {"streaming", &camera.usage.claimsStreaming}, {"upgrading", &camera.usage.upgrading},
        {"one_format", &camera.usage.oneFormat},      {"driver", &camera.usb.hasDriver},
        {"strict", &camera.usb.strictImages},         {"stale_mode", &camera.report.staleMode}};
    for (const auto& [name, place] : switches) {
        // A value above 1 finds no entry and ends in false; setCount() has already refused
        // negative ones.
        if (name != key || value > 1) continue;
        *place = value == 1;
        return true;
    }
    return false;
}

bool setStatusValue(CameraParts& camera, const std::string& key, int value) {
    for (const auto& [name, bit, highest] : kStatusValues) {
        if (name != key || value > highest) continue;
        // Empties the field before filling it, so that no bits of the old value remain. Rotation 2
        // clears 0x180 and then sets 0x100; the other fields keep their bits.
        camera.report.flags =
            static_cast<std::uint16_t>((camera.report.flags & ~(highest << bit)) | value << bit);
        // The motion is told as well, but only for models without the host mark.
        if (key == "rotation" && !camera.identity.model.host) camera.motion.setRotation(value);
        return true;
    }
    return false;
}

bool setCount(CameraParts& camera, const std::string& key, const std::string& text) {
    // Text that isn't a number becomes -1 and is refused along with negative numbers, so the
    // functions called below get zero or more.
    const int value = text::number<int>(text).value_or(-1);
    if (value < 0) return false;
    if (key == "privacy" && value <= 1) {
        camera.units.setPrivacy(value == 1);
    } else if (key == "mode" && value <= 255) {
        camera.motion.changeMode(value);
    } else if (key == "delay") {
        // Without a dot this is the request time of the whole bus; "delay." with a name goes to
        // setFault().
        camera.bus.requestTime = std::chrono::milliseconds(value);
    } else if (key == "settling") {
        camera.motion.settlingTime = std::chrono::milliseconds(value);
    } else if (key == "status" && value <= 255) {
        camera.report.scriptedStatus = value;
    } else if (key == "chroma" && (value == 420 || value == 422)) {
        camera.usage.footage.chroma = value == 420 ? Chroma::HalfBothWays : Chroma::HalfAcross;
    } else {
        // A value out of range for a key above lands here too: "privacy=2" has no dot and is in
        // neither table, so it comes back as false.
        return setFault(camera, key, value) || setSwitch(camera, key, value) ||
               setStatusValue(camera, key, value);
    }
    return true;
}

bool setSpeed(CameraParts& camera, const std::string& key, const std::string& text) {
    const double speed = text::number<double>(text).value_or(0);
    // Written as a negation so that NaN is refused too, besides zero, negative numbers and text
    // that isn't a number.
    if (!(speed > 0)) return false;
    if (key == "usb_rate") camera.usb.megabytesPerSecond = speed;
    if (key == "clock") camera.clock.setSpeed(speed);
    return key == "usb_rate" || key == "clock";
}

bool setSize(CameraParts& camera, const std::string& text) {
    PictureSize size;
    char more = 0;
    // The %c catches anything behind the height: "1280x720p" fills three fields instead of two and
    // is refused.
    const bool valid = std::sscanf(text.c_str(), "%dx%d%c", &size.width, &size.height, &more) == 2 &&
                       std::ranges::find(kPictureSizes, size) != std::end(kPictureSizes);
    // Without an open stream, a valid size counts as done but changes nothing.
    if (valid && camera.usage.streams > 0) camera.usage.footage.size = size;
    return valid;
}

bool setStandard(CameraParts& camera, const std::string& key, const std::string& text) {
    const auto control = std::ranges::find(kStandard, key, &StandardControl::name);
    const auto value = text::number<int>(text);
    if (control == std::end(kStandard) || !value || !camera.standard.set(*control, {.value = *value}))
        return false;
    // Reported only once the value has been accepted; a negative bit marks a control that has none
    // in the report.
    if (control->maskBit >= 0) camera.report.changedHere(control->maskBit);
    return true;
}

// The key is a letter and a selector and the text is in hexadecimal, as in "B5=0102".
bool setUnit(CameraParts& camera, const std::string& key, const std::string& text) {
    const int selector = key.empty() ? 0 : text::number<int>(key.substr(1)).value_or(0);
    const auto bytes = text::hexBytes(text);
    // The order matters: the bytes are used only if they could be read, and the change is tried
    // only if the unit has such a control.
    return bytes && camera.units.lengthOf(key[0], selector) &&
           camera.units.changeHere(key[0], selector, *bytes);
}

bool set(CameraParts& camera, const std::string& key, const std::string& text) {
    if (key == "event") {
        camera.events.add(text);
    } else if (key == "firmware" && !text.empty()) {
        camera.identity.firmware = text;
    } else if (key == "scene") {
        camera.usage.footage.scene = text;
        // Otherwise the still of the earlier scene would remain beside the new name.
        camera.usage.footage.still = nullptr;
    } else if (const auto people = key == "people" ? readPeople(text) : std::nullopt) {
        // Malformed people give no list and fall through to the setters below, whereas "people="
        // gives an empty list and leaves nobody.
        camera.motion.setPeople(*people);
    } else if (key == "size") {
        return setSize(camera, text);
    } else {
        return setCount(camera, key, text) || setSpeed(camera, key, text) || setStandard(camera, key, text) ||
               setUnit(camera, key, text);
    }
    return true;
}

ScriptResult setAll(CameraParts& camera, std::span<const std::string> changes) {
    for (const std::string& change : changes) {
        // Splits at the first equals sign, so the value may contain more of them.
        const std::size_t equals = change.find('=');
        if (equals == std::string::npos || !set(camera, change.substr(0, equals), change.substr(equals + 1)))
            return {.done = false, .output = "camsim: can't set " + change + '\n'};
    }
    return {};
}

void plug(CameraParts& camera) {
    // Plugging in a camera that is already there mustn't restart it.
    if (camera.bus.role() == Bus::Role::Video) return;
    camera.bus.enter(Bus::Role::Video);
    camera.restart();
}

}  // namespace

ScriptResult runScript(CameraParts& camera, const std::vector<std::string>& words) {
    const std::string verb = words.empty() ? "" : words[0];
    if (verb == "state") return {.output = state(camera)};
    if (verb == "commands") return {.output = commands(camera)};
    // There is at least one word here, since the verb matched. "set" without any changes succeeds.
    if (verb == "set") return setAll(camera, std::span(words).subspan(1));
    if (verb == "unplug") {
        camera.bus.leave();
    } else if (verb == "plug") {
        plug(camera);
    } else if (verb == "busy" || verb == "free") {
        camera.usage.busy = verb == "busy";
    } else {
        // An unknown or missing verb fails without output.
        return {.done = false};
    }
    return {};
}
