// The three vendor units: what each selector keeps, takes and answers.
#include <algorithm>
#include <cmath>

#include "camsim/camera.h"
#include "camsim/picture/room.h"

using namespace platform;

namespace {

// A selector without a row here doesn't exist for the camera: lengthOf answers nothing for it. The
// limits concern the first byte alone, so A14 with 0x81 for both takes a single value.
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
    // Packs both into one number that can label a case: A2 becomes 0x4102. Selectors have to stay
    // below 256, or they would run into the unit.
    return unit << 8 | selector;
}

// Null when the table has no such row; otherwise the pointer leads into the constant table and
// stays valid.
const Control* findControl(char unit, int selector) {
    const auto found = std::ranges::find_if(kControls, [&](const Control& control) {
        return control.unit == unit && control.selector == selector;
    });
    return found == std::end(kControls) ? nullptr : found;
}

// Takes lower-case digits only, f giving 15; the start values in the table have to be written that
// way.
int digit(char c) {
    return c <= '9' ? c - '0' : c - 'a' + 10;
}

// Two digits make one byte, so C31's 36 digits fill 18 of its 19 bytes and the last stays 0. The
// digits must not make more bytes than the length, because the index isn't checked. An empty start
// never enters the loop.
Bytes startValue(const Control& control) {
    Bytes value(control.length);
    for (std::size_t i = 0; i + 1 < control.start.size(); i += 2) {
        value[i / 2] = static_cast<std::uint8_t>(digit(control.start[i]) * 16 + digit(control.start[i + 1]));
    }
    return value;
}

/// "v3.2.3.8_build9" as five numbers.
std::array<int, 5> versionNumbers(const std::string& text) {
    std::array<int, 5> numbers{};
    std::sscanf(text.c_str(), "v%d.%d.%d.%d_build%d", &numbers[0], &numbers[1], &numbers[2], &numbers[3],
                &numbers[4]);
    return numbers;
}

// Values by which a message to A2 leaves a setting as it is. 361.0 degrees lies outside the
// accepted 180 to either side, so it can't be mistaken for a wanted angle.
constexpr std::int32_t kKeepAngle = 3610;
constexpr std::uint16_t kKeepHost = 65535;

/// Tenths of a degree a second.
double speedOf(std::uint8_t direction, std::uint8_t speed) {
    // Direction 0 stands still whatever the speed says; 255 turns the positive way and all others
    // the negative. Speed 10 gives 600, which is 60 degrees a second.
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

}  // namespace

// Both comparisons are strict, so a camera with exactly the named build still has the old
// selectors. Products 4c03 and 4c04 can pass only by the second line, those above 4c04 already by
// the first.
bool Camera::hasNewPresetSelectors() const {
    const auto version = versionNumbers(firmware_);
    return (version > versionNumbers("v0.1.2.8_build4") && model_.productId > 0x4c04) ||
           (version > versionNumbers("v3.2.3.8_build9") && model_.productId > 0x4c02);
}

// Of the pairs C6, C7 and C29, C30 a camera has exactly one, depending on its model and firmware.
// The other pair is answered like a selector that isn't in the table.
std::optional<std::size_t> Camera::lengthOf(char unit, int selector) const {
    const Control* control = findControl(unit, selector);
    if (!control) return std::nullopt;
    if (unit == 'C' && (selector == 6 || selector == 7) && hasNewPresetSelectors()) return std::nullopt;
    if (unit == 'C' && (selector == 29 || selector == 30) && !hasNewPresetSelectors()) return std::nullopt;
    return control->length;
}

// Clears first and then fills every control from the table. The serial number has to follow the
// loop, which would otherwise overwrite A12 with zeros.
void Camera::resetSettings() {
    values_.clear();
    for (const Control& control : kControls)
        kept(control.unit, control.selector) = startValue(control);
    storeText(kept('A', 12), 0, 63, serial_);
    curve_.resize(512);
    // A straight line: entry i is 4 * i, from 0 to 1020, and 256 entries of two bytes fill the 512
    // bytes.
    for (std::uint16_t i = 0; i < 256; ++i)
        store(curve_, i * 2u, static_cast<std::uint16_t>(i * 4));
    clearPresets();
    templates_.clear();
    templateNames_.clear();
    standard_.clear();
    wanted_.zoom = 100;
}

bool Camera::function(int bit) {
    return load<std::uint16_t>(kept('A', 27), 0) >> bit & 1;
}

// The bits add up but share one deadline, so a second change within the 2.5 seconds prolongs the
// report of the first as well.
void Camera::changedHere(int maskBit) {
    mask_ |= 1u << maskBit;
    maskUntil_ = now() + Time(2.5);
}

// Call it after the new value has been kept, with the old one in `before`: A27 is compared with
// what is kept now. If bit 2 of that word differs, bit 20 of the mask is set. Other controls are
// reported without a comparison, even if the value is the same.
void Camera::reportChange(char unit, int selector, const Bytes& before) {
    for (const auto& [changedUnit, changed, bit] : kControlMasks) {
        if (changedUnit == unit && changed == selector) changedHere(bit);
    }
    if (unit != 'A' || selector != 27) return;
    const int changed = load<std::uint16_t>(before, 0) ^ load<std::uint16_t>(kept('A', 27), 0);
    for (const auto& [function, bit] : kFunctionMasks) {
        if (changed >> function & 1) changedHere(bit);
    }
}

// Composes the answer to A2 from the present state instead of a kept value. It isn't a pure read:
// it moves privacyReported_ on, so an additional call would change what the next question hears.
Bytes Camera::videoMode() {
    const bool whiteboard = mode_ == 4;
    const double age = (now() - modeSince_).count();
    // For half a second after a change to mode 6 the camera still tells the mode before, and with
    // staleMode_ it does so all the time.
    const int mode = staleMode_ || (mode_ == 6 && age < 0.5) ? modeBefore_ : mode_;
    int status = 0;
    // A whiteboard is being looked for, status 1, during the first two seconds, even if a script
    // has set another status; after that it is the scripted one, or else 2.
    if (whiteboard) status = age < 2 ? 1 : scriptedStatus_.value_or(2);
    if (mode_ == 6 && scriptedStatus_ == 17) status = 17;

    Bytes value(62);
    value[0] = static_cast<std::uint8_t>(mode);
    value[1] = static_cast<std::uint8_t>(status);
    const auto length = faultOf("A2").length;
    if (whiteboard && status == 2) {
        // Normally 36 bytes go to 2 to 37, just before the angles at 38. In the answer of 46 bytes
        // the whiteboard takes 44, up to byte 45, and so covers the place of yaw and pitch;
        // nothing else is filled in then.
        std::copy_n(whiteboard_.begin(), length == 46 ? 44 : 36, value.begin() + 2);
        if (length == 46) return value;
    }
    // The four bytes at 38 have two meanings: two 16-bit coordinates on a model with a host, one
    // 32-bit yaw on the others. setVideoMode reads them in the same way.
    if (model_.host) {
        store(value, 38, hostX_);
        store(value, 40, hostY_);
    } else {
        store(value, 38, static_cast<std::int32_t>(std::lround(wanted_.yaw)));
    }
    store(value, 42, static_cast<std::int32_t>(std::lround(wanted_.pitch)));
    store(value, 46, static_cast<std::int32_t>(std::lround(wanted_.roll)));
    store(value, 50, static_cast<std::int16_t>(std::lround(wanted_.zoom)));
    store(value, 52, hostPitch_);
    constexpr std::uint16_t kConnected = 1 << 11;
    // Bit 0 tells privacy, bit 5 that events are waiting, bit 11 the connection; flags_ brings the
    // bit that a program may set.
    std::uint16_t word = kConnected | flags_;
    if (privacyReported_) word |= 1;
    if (!events_.empty()) word |= 1 << 5;
    store(value, 54, word);
    store(value, 56, mask_);
    const bool soundReady = (now() - pluggedAt_).count() >= 3;
    store<std::uint16_t>(value, 60,
                         static_cast<std::uint16_t>((soundReady ? 1 : 0) | (microphones_ > 0 ? 2 : 0)));
    privacyReported_ = kept('B', 15)[0] == 1;  // Reported one question late, as the real ones do.
    return value;
}

// Setting the present mode again changes nothing, so the waits that videoMode counts from
// modeSince_ don't begin anew.
void Camera::changeMode(int mode) {
    if (mode == mode_) return;
    modeBefore_ = std::exchange(mode_, mode);
    modeSince_ = now();
    // A target may have been chosen before tracking was switched on; this turns the camera to it
    // now.
    followTarget();
}

void Camera::setVideoMode(const Bytes& value) {
    const int mode = value[0];
    changeMode(mode);
    // Of the whole word only bit 1 can be written; the others keep their state.
    flags_ = static_cast<std::uint16_t>((flags_ & ~2) | (load<std::uint16_t>(value, 54) & 2));
    // Only bytes 2 to 37 decide whether a whiteboard was sent, but 44 bytes are kept, as the short
    // answer of videoMode needs them. If the 36 are all 0, the earlier whiteboard stays.
    if (mode == 4 &&
        std::any_of(value.begin() + 2, value.begin() + 38, [](std::uint8_t b) { return b != 0; })) {
        whiteboard_.assign(value.begin() + 2, value.begin() + 46);
    }
    const auto yaw = load<std::int32_t>(value, 38);
    const auto pitch = load<std::int32_t>(value, 42);
    const auto roll = load<std::int32_t>(value, 46);
    const auto zoom = load<std::int16_t>(value, 50);
    if (mode == 4 && yaw == kKeepAngle) return;  // The rest of such a message is empty, on every model.
    // Each axis has its own value for staying put. On product 4c01 a yaw of 0 beside a pitch of
    // 3610 also counts as no wish for the yaw.
    if (model_.host) {
        const auto x = load<std::uint16_t>(value, 38);
        const auto y = load<std::uint16_t>(value, 40);
        if (x != kKeepHost) hostX_ = x;
        if (y != kKeepHost) hostY_ = y;
    } else if (yaw != kKeepAngle && !(model_.productId == 0x4c01 && yaw == 0 && pitch == kKeepAngle)) {
        wanted_.yaw = std::clamp(yaw, -1800, 1800);
    }
    if (pitch != kKeepAngle) wanted_.pitch = std::clamp(pitch, -900, 900);
    if (roll != kKeepAngle) wanted_.roll = std::clamp(roll, -1800, 1800);
    // Here 0 means to keep the zoom; other values are brought into range, so 50 becomes 100 and
    // 500 becomes 400.
    if (zoom != 0) wanted_.zoom = std::clamp<int>(zoom, 100, 400);
    if (mode == 6 && load<std::int16_t>(value, 52) != 0) hostPitch_ = load<std::int16_t>(value, 52);
}

// The camera doesn't leave at once: leaving_ holds a time 0.3 seconds ahead and the bus it goes
// to, while the write is already accepted. Modes other than these three are refused.
bool Camera::switchUsbMode(int mode) {
    enum Mode { Video = 0, Vendor = 3, ReadOnlyDisk = 4 };
    if (mode == Vendor) leaving_ = {now() + Time(0.3), Bus::Vendor};
    if (mode == ReadOnlyDisk) leaving_ = {now() + Time(0.3), Bus::Disk};
    return mode == Video || mode == Vendor || mode == ReadOnlyDisk;
}

// Called both when the mode changes and when a target is chosen, so the two may come in either
// order. It does nothing until the mode is 1 and the target's yaw is known.
void Camera::followTarget() {
    constexpr int kAutoTracking = 1;
    if (mode_ == kAutoTracking && target_ && targetYaw_ && !model_.host) wanted_.yaw = *targetYaw_;
}

// Picks the person whose centre is nearest to the point, given as two floats in fractions of the
// picture; of two equally near the first wins. With nobody there the write is refused and the
// earlier target stays.
bool Camera::chooseTarget(const Bytes& value) {
    const std::vector<Person> there = people();
    const float x = load<float>(value, 0);
    const float y = load<float>(value, 4);
    const auto distance = [&](const Person& person) {
        return std::hypot(person.x + person.width / 2 - x, person.y + person.height / 2 - y);
    };
    const auto nearest = std::ranges::min_element(there, {}, distance);
    if (nearest == there.end()) return false;
    target_ = static_cast<std::size_t>(nearest - there.begin());
    if (!scriptedPeople_) {
        // The width of the picture at distance 1, which halves when the zoom goes from 100 to 200.
        // The offset from the middle times this is the tangent of the angle; a person at 0.5
        // leaves the yaw as it is. shown_ is used because the positions belong to the picture as
        // it is shown. kTenths turns radians into tenths of a degree.
        const double scale = 2 * kHalfWidth / (shown_.zoom / 100);
        constexpr double kTenths = 572.9577951308232;
        targetYaw_ = shown_.yaw + std::atan((nearest->x + nearest->width / 2 - 0.5) * scale) * kTenths;
        followTarget();
    }
    return true;
}

Bytes Camera::deviceInfo() const {
    Bytes value(255);
    storeText(value, 0, 31, std::string(model_.friendlyName));
    value[32] = 1;
    storeText(value, 33, 64, uuid_);
    storeText(value, 97, 64, firmware_);
    return value;
}

/// Their number at `countAt`, then the people, each in `stride` bytes; no more than the control has room for.
template <class Put>
void Camera::storePeople(Bytes& value, std::size_t countAt, std::size_t stride, Put put) {
    const auto there = people();
    // A8 has room for (242 - 1 - 1) / 20 = 12 people, A20 for 160 / 16 = 10 and B24 for 48 / 8 =
    // 6. Those beyond are left out, and the count tells only those stored.
    const std::size_t count = std::min(there.size(), (value.size() - countAt - 1) / stride);
    value[countAt] = static_cast<std::uint8_t>(count);
    for (std::size_t i = 0; i < count; ++i)
        store(value, countAt + 1 + i * stride, put(there[i]));
}

// Starts from the kept bytes and lays the live state over them, so a selector without a case
// answers what was last kept. With onlyLength, a question that would change the state must not do
// so.
Camera::Answer Camera::readUnit(char unit, int selector, bool onlyLength) {
    const auto asFloats = [](const Person& person) { return person; };
    const auto asTenThousandths = [](const Person& person) {
        const auto whole = [](float part) { return static_cast<std::uint16_t>(std::lround(part * 10000)); };
        return std::array{whole(person.x), whole(person.y), whole(person.width), whole(person.height)};
    };
    Bytes value = kept(unit, selector);
    switch (id(unit, selector)) {
        case id('A', 2):
            if (!onlyLength) value = videoMode();
            break;
        case id('A', 3):
            value = deviceInfo();
            break;
        case id('A', 8):
            storePeople(value, 1, 20, asFloats);
            break;
        case id('A', 11):
            value[3] = streams_ > 0 || busy_ || scriptedStreaming_;
            value[4] = upgrading_;
            break;
        case id('A', 16):
            value = readCurve();
            break;
        case id('A', 20):
            storePeople(value, 0, 16, asFloats);
            break;
        case id('A', 26):
            // Tenths of a degree times 360 are seconds of arc: 900 for 90 degrees becomes 324000.
            // writeUnit divides by the same number.
            store(value, 0, static_cast<std::int32_t>(std::lround(wanted_.yaw * 360)));
            store(value, 4, static_cast<std::int32_t>(std::lround(wanted_.pitch * 360)));
            break;
        case id('A', 28):
            store(value, 0, footage_.size);
            store(value, 8, static_cast<std::uint16_t>(fps_));
            break;
        case id('B', 1):
            store(value, 4, static_cast<std::int32_t>(events_.size()));
            break;
        case id('B', 2):
            return readEvent(onlyLength);
        case id('B', 24):
            storePeople(value, 0, 8, asTenThousandths);
            break;
        case id('C', 28):
            // The first kept byte chooses the preset, and one that is too high gives the last.
            // presets_ must not be empty, or size() - 1 would wrap round.
            value = presets_[std::min<std::size_t>(value[0], presets_.size() - 1)];
            break;
        default:
            break;
    }
    return {.value = value, .length = value.size()};
}

// A case that breaks has its value kept at the end; one that returns has dealt with the value
// itself, refused it or ignored it. The selector has to be in the table, since the row is used
// without a check.
bool Camera::writeUnit(char unit, int selector, const Bytes& value) {
    const Control& control = *findControl(unit, selector);
    if (value[0] < control.lowest || value[0] > control.highest) return false;
    switch (id(unit, selector)) {
        case id('A', 2):
            setVideoMode(value);
            return true;
        case id('A', 4):
            return exchangeGimbalPacket(value);
        case id('A', 14):
            resetSettings();
            // After a reset everything may differ, so bits 0 to 30 are all reported.
            for (int bit = 0; bit <= 30; ++bit)
                changedHere(bit);
            return true;
        case id('A', 8):
        case id('A', 15):
            // Only the first byte is a setting; the others stay as they were kept.
            kept(unit, selector)[0] = value[0];
            return true;
        case id('A', 16):
            writeCurve(value);
            break;
        case id('A', 17):
            return switchUsbMode(value[0]);
        case id('A', 21):
            return chooseTarget(value);
        case id('A', 22):
            panSpeed_ = speedOf(value[0], value[1]);
            tiltSpeed_ = speedOf(value[2], value[3]);
            break;
        case id('A', 26):
            wanted_.yaw = std::clamp(load<std::int32_t>(value, 0) / 360.0, -1800.0, 1800.0);
            wanted_.pitch = std::clamp(load<std::int32_t>(value, 4) / 360.0, -900.0, 900.0);
            return true;
        case id('B', 2):
            return chooseEvent(load<std::int32_t>(value, 0));
        case id('B', 4):
            return changeTemplate(value);
        case id('B', 5):
            return nameTemplate(value);
        case id('B', 15):
            // The first byte goes into both places, whatever was sent as the second.
            kept(unit, selector) = {value[0], value[0]};
            return true;
        case id('B', 19):
            hostX_ = load<std::uint16_t>(value, 2);
            hostY_ = load<std::uint16_t>(value, 4);
            // Unlike in A2, a zoom of 0 doesn't mean to keep it here: it becomes 100.
            wanted_.zoom = std::clamp<int>(load<std::uint16_t>(value, 0), 100, 400);
            break;
        case id('C', 6):
        case id('C', 7):
        case id('C', 29):
        case id('C', 30):
            return writePresetRecord(selector, value);
        case id('C', 28):
            return writePreset(value);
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
    kept(unit, selector) = value;
    return true;
}
