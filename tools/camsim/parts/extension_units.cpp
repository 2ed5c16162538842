/*
 * Holds and answers the controls of a simulated camera's extension units, each named by a unit
 * letter and a selector. The table gives a control's length, start value and allowed first byte;
 * values_ keeps its current bytes. write passes many values on to motion, report, bus, events,
 * presets_ and templates_, and read lays live state over the kept bytes. changeHere stands for a
 * change at the camera itself and reports it. Ask lengthOf first: write counts on a control from
 * the table and on a value of that length.
 */
#include "camsim/parts/extension_units.h"

#include <algorithm>
#include <cmath>

namespace {

struct Control {
    char unit;
    int selector;
    std::size_t length;
    std::string_view start = {};  ///< On a new camera, in hexadecimal digits; the rest is 0.
    int lowest = 0;               ///< Of the first byte; a write with another one is refused.
    int highest = 255;
};

// clang-format off
constexpr Control kControls[] = {
    {'A', 1, 4}, {'A', 2, 62}, {'A', 3, 255}, {'A', 4, 262}, {'A', 5, 1, "1f"}, {'A', 6, 5}, {'A', 7, 1, "01"},
    {'A', 8, 242, "", 0, 2}, {'A', 9, 2}, {'A', 10, 1, "", 1, 2}, {'A', 11, 5}, {'A', 12, 64}, {'A', 13, 64},
    {'A', 14, 1, "", 0x81, 0x81}, {'A', 15, 12}, {'A', 16, 255}, {'A', 17, 1}, {'A', 18, 1, "01"},
    {'A', 19, 1, "01"}, {'A', 20, 161}, {'A', 21, 16}, {'A', 22, 4}, {'A', 23, 64}, {'A', 24, 4, "ff7fff7f"},
    {'A', 25, 2, "6400"}, {'A', 26, 8}, {'A', 27, 2, "9000"}, {'A', 28, 10}, {'A', 29, 2, "6400"},
    {'A', 30, 1, "02", 1, 2},
    {'B', 1, 8}, {'B', 2, 255}, {'B', 3, 9}, {'B', 4, 11}, {'B', 5, 128}, {'B', 6, 1}, {'B', 7, 8}, {'B', 8, 8},
    {'B', 9, 1}, {'B', 12, 1}, {'B', 15, 2, "", 0, 1}, {'B', 19, 8}, {'B', 20, 1, "", 0, 2}, {'B', 21, 90},
    {'B', 22, 1, "", 0, 8}, {'B', 23, 1}, {'B', 24, 49}, {'B', 26, 1}, {'B', 27, 2}, {'B', 28, 1}, {'B', 29, 4},
    {'B', 30, 2}, {'B', 31, 1, "", 0, 3},
    {'C', 3, 1, "0a"}, {'C', 4, 1}, {'C', 5, 1}, {'C', 6, 66}, {'C', 7, 62}, {'C', 27, 1, "ff"}, {'C', 28, 127},
    {'C', 29, 66}, {'C', 30, 62}, {'C', 31, 19, "000024fadc052c017cfc24fadc052c017cfc"},
};
// clang-format on

constexpr int id(char unit, int selector) {
    // Puts the letter above the low byte, so ('A', 27) is 0x411B; constexpr lets it stand in case
    // labels. Selectors have to stay below 256.
    return unit << 8 | selector;
}

/// Not every model has every control, and those of the presets came with a newer firmware.
bool knows(const Identity& camera, int control) {
    const int generation = camera.model.generation;
    const bool host = camera.model.host;
    // Strictly newer than the bound for the camera's generation: the bound itself doesn't count,
    // and a first generation camera is never above.
    const auto isAbove = [&](const char* secondGeneration, const char* thirdGeneration) {
        return generation > 1 && versionNumbers(camera.firmware) >
                                     versionNumbers(generation == 2 ? secondGeneration : thirdGeneration);
    };
    switch (control) {
        case id('B', 4):
        case id('B', 5):
        case id('B', 12):
        case id('B', 15):
        case id('B', 22):
        case id('B', 24):
        case id('B', 26):
        case id('B', 27):
        case id('B', 28):
        case id('B', 29):
        case id('B', 30):
            return generation > 1;
        case id('B', 19):
            return host;
        case id('B', 20):
            return generation == 2;
        case id('B', 21):
        case id('B', 23):
            return generation > 1 && !host;
        case id('B', 31):
        case id('C', 31):
            return generation == 3;
        case id('C', 3):
        case id('C', 27):
        case id('C', 28):
            return isAbove("v3.2.6.8_build0", "v0.1.6.8_build0");
        case id('C', 6):
        case id('C', 7):
            // The same bounds as for C29 and C30, negated, so a camera has one pair or the other,
            // not both.
            return !isAbove("v3.2.3.8_build9", "v0.1.2.8_build4");
        case id('C', 29):
        case id('C', 30):
            return isAbove("v3.2.3.8_build9", "v0.1.2.8_build4");
        default:
            return true;
    }
}

const Control* findControl(char unit, int selector) {
    const auto found = std::ranges::find_if(kControls, [&](const Control& control) {
        return control.unit == unit && control.selector == selector;
    });
    return found == std::end(kControls) ? nullptr : found;
}

int digit(char c) {
    return c <= '9' ? c - '0' : c - 'a' + 10;
}

Bytes startValue(const Control& control) {
    Bytes value(control.length);
    // Two digits make a byte, and bytes without digits stay 0: the 36 digits of C31 fill 18 of its
    // 19. The text must not have more digits than twice the length.
    for (std::size_t i = 0; i + 1 < control.start.size(); i += 2) {
        value[i / 2] = static_cast<std::uint8_t>(digit(control.start[i]) * 16 + digit(control.start[i + 1]));
    }
    return value;
}

/// Tenths of a degree a second.
double speedOf(std::uint8_t direction, std::uint8_t speed) {
    // Direction 0 stops whatever the speed; 255 is positive and other values are negative, so
    // direction 1 with speed 10 gives -600, 60 degrees a second.
    if (direction == 0) return 0;
    return direction == 255 ? speed * 60.0 : speed * -60.0;
}

/// Functions in the word of A27, and the bit by which the camera reports that it changed one itself.
constexpr std::pair<int, int> kFunctionMasks[] = {{0, 13}, {2, 20},  {3, 9},   {4, 15},
                                                  {5, 18}, {11, 24}, {12, 17}, {13, 19}};
/// The same for whole controls.
constexpr std::tuple<char, int, int> kControlMasks[] = {
    {'A', 9, 5},   {'A', 25, 6},  {'A', 29, 7},  {'A', 30, 7},  {'A', 5, 12},  {'A', 19, 13},
    {'A', 18, 14}, {'B', 20, 16}, {'B', 28, 26}, {'B', 31, 29}, {'C', 27, 22}, {'C', 28, 21}};

/// Their number at `countAt`, then the people, each in `stride` bytes; no more than the control has room for.
template <class Put>
void storePeople(Bytes& value, const std::vector<Person>& there, std::size_t countAt, std::size_t stride,
                 Put put) {
    // The room after the count decides: 242 bytes with the count at 1 and 20 for each hold 12
    // people, 161 bytes at 16 each hold 10, 49 at 8 each hold 6. Surplus people are left out, so
    // the writes stay inside value.
    const std::size_t count = std::min(there.size(), (value.size() - countAt - 1) / stride);
    value[countAt] = static_cast<std::uint8_t>(count);
    for (std::size_t i = 0; i < count; ++i)
        store(value, countAt + 1 + i * stride, put(there[i]));
}

}  // namespace

ExtensionUnits::ExtensionUnits(const Reach& reach) : reach_(reach) {
    resetSettings();
}

std::optional<std::size_t> ExtensionUnits::lengthOf(char unit, int selector) const {
    const Control* control = findControl(unit, selector);
    if (!control || !knows(reach_.identity, id(unit, selector))) return std::nullopt;
    return control->length;
}

void ExtensionUnits::resetSettings() {
    values_.clear();
    // Fills controls that this model lacks as well; lengthOf hides those. look and function can
    // then use values_.at without a check, for instance for B22 on a first generation camera.
    for (const Control& control : kControls)
        kept(control.unit, control.selector) = startValue(control);
    storeText(kept('A', 12), 0, 63, reach_.identity.serial);
    curve_ = {};
    presets_ = {};
    templates_ = {};
    reach_.standard.reset();
    reach_.motion.wanted.zoom = 100;
}

bool ExtensionUnits::function(int bit) const {
    return load<std::uint16_t>(values_.at({'A', 27}), 0) >> bit & 1;
}

Look ExtensionUnits::look() const {
    enum Picture { kBrightness = 0, kContrast = 1, kSaturation = 3, kWhiteBalance = 7 };
    const auto standard = [&](Picture number) { return reach_.standard.get(kPicture, number); };
    const auto word = [&](int selector) { return load<std::int16_t>(values_.at({'A', selector}), 0); };
    const StandardValues::Value white = standard(kWhiteBalance);
    const bool autoExposure = values_.at({'A', 30})[0] == 2;
    const double iso = std::max<int>(word(25), 1);
    const double shutter = std::max<int>(word(29), 1);
    // Manual exposure counts in doublings: iso 400 with shutter 100 gives log2(4) = 2, and equal
    // values give 0. Warmth is 0 at 5000 and moves by 1 for every 50, so 6000 gives 20.
    return {.brightness = standard(kBrightness).value,
            .contrast = standard(kContrast).value,
            .saturation = standard(kSaturation).value,
            .warmth = white.automatic ? 0 : std::clamp((white.value - 5000) / 50, -100, 100),
            .exposure = autoExposure ? word(9) / 100.0 : std::log2(iso / shutter),
            .filter = values_.at({'B', 22})[0],
            .curve = curve_.inBytes()};
}

bool ExtensionUnits::changeHere(char unit, int selector, const Bytes& start) {
    Bytes& value = kept(unit, selector);
    // start may be shorter than the control and then replaces just the first bytes; a longer one
    // is refused before anything changes.
    if (start.size() > value.size()) return false;
    // Taken before the copy, because value is these very bytes when the control is A27.
    const auto functionsBefore = load<std::uint16_t>(kept('A', 27), 0);
    std::ranges::copy(start, value.begin());
    for (const auto& [changedUnit, changed, bit] : kControlMasks) {
        if (changedUnit == unit && changed == selector) reach_.report.changedHere(bit);
    }
    // XOR leaves the functions that switched: going from 0b0100 to 0b1100 leaves 0b1000, function
    // 3, reported as bit 9. For controls other than A27 it is 0.
    const int switched = functionsBefore ^ load<std::uint16_t>(kept('A', 27), 0);
    for (const auto& [function, bit] : kFunctionMasks) {
        if (switched >> function & 1) reach_.report.changedHere(bit);
    }
    return true;
}

ModeReport::News ExtensionUnits::news() const {
    return {.privacy = privacy(),
            .hasEvents = reach_.events.count() > 0,
            .soundReady = reach_.bus.pluggedFor().count() >= 3,
            .heard = reach_.usage.microphones > 0,
            .scriptedLength = reach_.faults.of("A2").length};
}

// Mode 0 is accepted but changes nothing; unknown modes give false, which write passes on as a
// refusal. comeBackAs just sets a time, so the camera is still plugged in as before when this
// returns.
bool ExtensionUnits::switchUsbMode(int mode) {
    enum Mode { Video = 0, Vendor = 3, ReadOnlyDisk = 4 };
    if (mode == Vendor) reach_.bus.comeBackAs(Bus::Role::Vendor);
    if (mode == ReadOnlyDisk) reach_.bus.comeBackAs(Bus::Role::Disk);
    return mode == Video || mode == Vendor || mode == ReadOnlyDisk;
}

Bytes ExtensionUnits::deviceInfo() const {
    // Texts begin at 0, 33 and 97 with 31, 64 and 64 bytes, so none runs into the next or into the
    // 1 at byte 32; the bytes from 161 on stay 0.
    Bytes value(255);
    storeText(value, 0, 31, std::string(reach_.identity.model.friendlyName));
    value[32] = 1;
    storeText(value, 33, 64, reach_.identity.uuid);
    storeText(value, 97, 64, reach_.identity.firmware);
    return value;
}

Person ExtensionUnits::inPicture(Person person) const {
    // x is the left edge, so mirroring has to take off the width as well: x = 0.2 with width 0.3
    // becomes 0.5, not 0.8. Done twice it gives the start again, so write can use it to turn a
    // chosen point back for motion.
    if (function(3)) person.x = 1 - person.x - person.width;
    if (function(12)) person.y = 1 - person.y - person.height;
    return person;
}

std::vector<Person> ExtensionUnits::people() const {
    std::vector<Person> people = reach_.motion.people();
    for (Person& person : people)
        person = inPicture(person);
    return people;
}

Bytes ExtensionUnits::read(char unit, int selector, bool onlyLength) {
    const auto asFloats = [](const Person& person) { return person; };
    const auto asTenThousandths = [](const Person& person) {
        const auto whole = [](float part) { return static_cast<std::uint16_t>(std::lround(part * 10000)); };
        return std::array{whole(person.x), whole(person.y), whole(person.width), whole(person.height)};
    };
    // A copy: the cases below put live values over it without storing them, and bytes that they
    // don't set come from the last write or the start.
    Bytes value = kept(unit, selector);
    switch (id(unit, selector)) {
        case id('A', 2):
            if (!onlyLength) value = reach_.report.read(news());
            break;
        case id('A', 3):
            value = deviceInfo();
            break;
        case id('A', 8):
            // Byte 0 stays as write last set it; the number of people goes to byte 1.
            storePeople(value, people(), 1, 20, asFloats);
            break;
        case id('A', 11):
            value[3] = reach_.usage.streams > 0 || reach_.usage.busy || reach_.usage.claimsStreaming;
            value[4] = reach_.usage.upgrading;
            break;
        case id('A', 16):
            value = curve_.read(value);
            break;
        case id('A', 20):
            storePeople(value, people(), 0, 16, asFloats);
            break;
        case id('A', 26):
            // Whole numbers, 360 to one unit of wanted: 36000 stands for 100. The write of A26
            // divides by the same 360.
            store(value, 0, static_cast<std::int32_t>(std::lround(reach_.motion.wanted.yaw * 360)));
            store(value, 4, static_cast<std::int32_t>(std::lround(reach_.motion.wanted.pitch * 360)));
            break;
        case id('A', 28):
            store(value, 0, reach_.usage.footage.size);
            store(value, 8, static_cast<std::uint16_t>(reach_.usage.fps));
            break;
        case id('B', 1):
            store(value, 4, static_cast<std::int32_t>(reach_.events.count()));
            break;
        case id('B', 2):
            return reach_.events.nextPiece(onlyLength);
        case id('B', 24):
            storePeople(value, people(), 0, 8, asTenThousandths);
            break;
        case id('C', 28):
            value = presets_.preset(value[0]);
            break;
        default:
            break;
    }
    return value;
}

bool ExtensionUnits::write(char unit, int selector, const Bytes& value) {
    const Control& control = *findControl(unit, selector);
    // Tested before any part is told, so a value refused here leaves everything as it was; A14,
    // for one, takes just 0x81.
    if (value[0] < control.lowest || value[0] > control.highest) return false;
    // An empty answer refuses the write and leaves the kept bytes; otherwise they become the
    // answer, for the next read to fetch.
    const auto answerWith = [&](const std::optional<Bytes>& answer) {
        if (answer) kept(unit, selector) = *answer;
        return answer.has_value();
    };
    // break leads to the end, where the whole value is kept; return leaves the kept bytes to the
    // case itself. A26 needs no copy, for instance, because read builds it from motion.
    switch (id(unit, selector)) {
        case id('A', 2):
            reach_.report.write(value);
            return true;
        case id('A', 4):
            return answerWith(exchangeGimbalPacket(value, reach_.motion));
        case id('A', 14):
            resetSettings();
            for (int bit = 0; bit <= 30; ++bit)
                reach_.report.changedHere(bit);
            return true;
        case id('A', 8):
        case id('A', 15):
            kept(unit, selector)[0] = value[0];
            return true;
        case id('A', 10):  // 1 is the photo mode; 2 leaves it, as a disk.
            if (value[0] == 2) reach_.bus.comeBackAs(Bus::Role::Disk);
            break;
        case id('A', 16):
            curve_.write(value);
            break;
        case id('A', 17):
            return switchUsbMode(value[0]);
        case id('A', 21): {
            // The point comes as seen in the picture, perhaps mirrored; motion works with
            // unmirrored places, so it is turned back first.
            const Person target = inPicture({load<float>(value, 0), load<float>(value, 4)});
            return reach_.motion.chooseTarget(target.x, target.y);
        }
        case id('A', 22):
            reach_.motion.panSpeed = speedOf(value[0], value[1]);
            reach_.motion.tiltSpeed = speedOf(value[2], value[3]);
            break;
        case id('A', 26):
            // The limits in the written numbers are 360 times these: 648000 for yaw, 324000 for
            // pitch. Values beyond are clamped, not refused.
            reach_.motion.wanted.yaw = std::clamp(load<std::int32_t>(value, 0) / 360.0, -1800.0, 1800.0);
            reach_.motion.wanted.pitch = std::clamp(load<std::int32_t>(value, 4) / 360.0, -900.0, 900.0);
            return true;
        case id('B', 2):
            return reach_.events.choose(load<std::int32_t>(value, 0));
        case id('B', 4):
            return answerWith(
                templates_.change(value, kept(unit, selector), reach_.standard, reach_.clock.now()));
        case id('B', 5):
            return answerWith(templates_.name(value));
        case id('B', 15):
            setPrivacy(value[0] == 1);
            return true;
        case id('B', 19):
            reach_.motion.window.x = load<std::uint16_t>(value, 2);
            reach_.motion.window.y = load<std::uint16_t>(value, 4);
            reach_.motion.wanted.zoom = std::clamp<int>(load<std::uint16_t>(value, 0), 100, 400);
            break;
        case id('C', 6):
        case id('C', 7):
        case id('C', 29):
        case id('C', 30):
            return answerWith(presets_.writeRecord(selector, value));
        case id('C', 28):
            return answerWith(presets_.writePreset(value));
        case id('A', 3):
        case id('A', 11):
        case id('A', 20):
        case id('A', 28):
        case id('B', 1):
        case id('B', 24):
        case id('B', 30):
        case id('C', 3):
            return true;  // Nothing that a program could change.
        default:
            break;
    }
    // Takes over the value's own length too, so it has to be the control's: function, look and
    // later reads load from fixed places in it.
    kept(unit, selector) = value;
    return true;
}
