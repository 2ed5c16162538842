// The three vendor units: what each selector keeps, takes and answers.
#include <algorithm>
#include <cmath>

#include "camsim/camera.h"
#include "camsim/room.h"

using namespace platform;

namespace {

struct Control {
    char unit;
    int selector;
    std::size_t length;
    std::string_view start =
        {};  ///< First bytes of its value on a new camera, in hexadecimal digits; the rest is 0.
};

constexpr Control kControls[] = {
    {'A', 1, 4},          {'A', 2, 62},         {'A', 3, 255},
    {'A', 4, 262},        {'A', 5, 1, "1f"},    {'A', 6, 5},
    {'A', 7, 1, "01"},    {'A', 8, 242},        {'A', 9, 2},
    {'A', 10, 1},         {'A', 11, 5},         {'A', 12, 64},
    {'A', 13, 64},        {'A', 14, 1},         {'A', 15, 12},
    {'A', 16, 255},       {'A', 17, 1},         {'A', 18, 1, "01"},
    {'A', 19, 1, "01"},   {'A', 20, 161},       {'A', 21, 16},
    {'A', 22, 4},         {'A', 23, 64},        {'A', 24, 4, "ff7fff7f"},
    {'A', 25, 2, "6400"}, {'A', 26, 8},         {'A', 27, 2, "9000"},
    {'A', 28, 10},        {'A', 29, 2, "6400"}, {'A', 30, 1, "02"},
    {'B', 1, 8},          {'B', 2, 255},        {'B', 3, 9},
    {'B', 4, 11},         {'B', 5, 128},        {'B', 6, 1},
    {'B', 7, 8},          {'B', 8, 8},          {'B', 9, 1},
    {'B', 12, 1},         {'B', 15, 2},         {'B', 19, 8},
    {'B', 20, 1},         {'B', 21, 90},        {'B', 22, 1},
    {'B', 23, 1},         {'B', 24, 49},        {'B', 26, 1},
    {'B', 27, 2},         {'B', 28, 1},         {'B', 29, 4},
    {'B', 30, 2},         {'B', 31, 1},         {'C', 3, 1, "0a"},
    {'C', 4, 1},          {'C', 5, 1},          {'C', 6, 66},
    {'C', 7, 62},         {'C', 27, 1, "ff"},   {'C', 28, 127},
    {'C', 29, 66},        {'C', 30, 62},        {'C', 31, 19, "000024fadc052c017cfc24fadc052c017cfc"},
};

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
    for (std::size_t i = 0; i + 1 < control.start.size(); i += 2) {
        value[i / 2] = static_cast<std::uint8_t>(digit(control.start[i]) * 16 + digit(control.start[i + 1]));
    }
    return value;
}

/// CRC-16/MCRF4XX.
std::uint16_t packetChecksum(std::span<const std::uint8_t> bytes, std::uint8_t extra) {
    std::uint16_t crc = 0xFFFF;
    const auto add = [&](std::uint8_t byte) {
        crc ^= byte;
        for (int bit = 0; bit < 8; ++bit)
            crc = static_cast<std::uint16_t>(crc & 1 ? (crc >> 1) ^ 0x8408 : crc >> 1);
    };
    for (const std::uint8_t byte : bytes)
        add(byte);
    add(extra);
    return crc;
}
constexpr std::uint8_t kPacketExtra = 0x2F;

/// "v3.2.3.8_build9" as five numbers.
std::array<int, 5> versionNumbers(const std::string& text) {
    std::array<int, 5> numbers{};
    std::sscanf(text.c_str(), "v%d.%d.%d.%d_build%d", &numbers[0], &numbers[1], &numbers[2], &numbers[3],
                &numbers[4]);
    return numbers;
}

constexpr int kSlots = 10;
constexpr int kAskForSlot = 100;  // An index from here on asks for the slot instead of changing it.
constexpr std::int32_t kKeepAngle = 3610;
constexpr std::uint16_t kKeepHost = 65535;
constexpr std::size_t kEventPiece = 200;

Bytes emptyPreset(int slot) {
    Bytes preset(127);
    preset[0] = static_cast<std::uint8_t>(slot);
    for (const std::size_t angle : {103u, 107u, 111u})
        store<std::int32_t>(preset, angle, -1);
    return preset;
}

/// Functions in the word of A27, and the bit by which the camera reports that it changed one itself.
constexpr std::pair<int, int> kFunctionMasks[] = {{0, 13}, {2, 20},  {3, 9},   {4, 15},
                                                  {5, 18}, {11, 24}, {12, 17}, {13, 19}};
/// The same for whole controls.
constexpr std::tuple<char, int, int> kControlMasks[] = {
    {'A', 9, 5},   {'A', 25, 6},  {'A', 30, 7},  {'A', 5, 12},  {'A', 19, 13}, {'A', 18, 14},
    {'B', 20, 16}, {'B', 28, 26}, {'B', 31, 29}, {'C', 27, 22}, {'C', 28, 21}};

}  // namespace

bool Camera::hasNewPresetSelectors() const {
    const auto version = versionNumbers(firmware_);
    return (version > versionNumbers("v0.1.2.8_build4") && model_.productId > 0x4c04) ||
           (version > versionNumbers("v3.2.3.8_build9") && model_.productId > 0x4c02);
}

std::optional<std::size_t> Camera::lengthOf(char unit, int selector) const {
    const Control* control = findControl(unit, selector);
    if (!control) return std::nullopt;
    if (unit == 'C' && (selector == 6 || selector == 7) && hasNewPresetSelectors()) return std::nullopt;
    if (unit == 'C' && (selector == 29 || selector == 30) && !hasNewPresetSelectors()) return std::nullopt;
    return control->length;
}

void Camera::resetSettings() {
    values_.clear();
    for (const Control& control : kControls)
        kept(control.unit, control.selector) = startValue(control);
    storeText(kept('A', 12), 0, 63, serial_);
    curve_.resize(512);
    for (std::uint16_t i = 0; i < 256; ++i)
        store(curve_, i * 2u, i);
    presets_.clear();
    for (int i = 0; i < kSlots; ++i)
        presets_.push_back(emptyPreset(i));
    presetRecords_.clear();
    templates_.clear();
    templateNames_.clear();
    wanted_.zoom = 100;
}

bool Camera::function(int bit) {
    return load<std::uint16_t>(kept('A', 27), 0) >> bit & 1;
}

void Camera::changedHere(int maskBit) {
    mask_ |= 1u << maskBit;
    maskUntil_ = now() + Time(2.5);
}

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

Bytes Camera::videoMode() {
    const bool whiteboard = mode_ == 4;
    const double age = (now() - modeSince_).count();
    const int mode = staleMode_ || (mode_ == 6 && age < 0.5) ? modeBefore_ : mode_;
    int status = 0;
    if (whiteboard) status = age < 2 ? 1 : scriptedStatus_.value_or(2);
    if (mode_ == 6 && scriptedStatus_ == 17) status = 17;

    Bytes value(62);
    value[0] = static_cast<std::uint8_t>(mode);
    value[1] = static_cast<std::uint8_t>(status);
    const auto length = faultOf("A2").length;
    if (whiteboard && status == 2) {
        std::copy_n(whiteboard_.begin(), length == 46 ? 44 : 36, value.begin() + 2);
        if (length == 46) return value;
    }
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

void Camera::changeMode(int mode) {
    if (mode == mode_) return;
    modeBefore_ = std::exchange(mode_, mode);
    modeSince_ = now();
    followTarget();
}

void Camera::setVideoMode(const Bytes& value) {
    const int mode = value[0];
    changeMode(mode);
    flags_ = static_cast<std::uint16_t>((flags_ & ~2) | (load<std::uint16_t>(value, 54) & 2));
    if (mode == 4 &&
        std::any_of(value.begin() + 2, value.begin() + 38, [](std::uint8_t b) { return b != 0; })) {
        whiteboard_.assign(value.begin() + 2, value.begin() + 46);
    }
    const auto yaw = load<std::int32_t>(value, 38);
    const auto pitch = load<std::int32_t>(value, 42);
    const auto roll = load<std::int32_t>(value, 46);
    const auto zoom = load<std::int16_t>(value, 50);
    if (mode == 4 && !model_.host && yaw == kKeepAngle) return;  // The rest of such a message is empty.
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
    if (zoom != 0) wanted_.zoom = std::clamp<int>(zoom, 100, 400);
    if (mode == 6 && load<std::int16_t>(value, 52) != 0) hostPitch_ = load<std::int16_t>(value, 52);
}

Bytes Camera::gimbalAnswer(const Bytes& packet, bool& accepted) {
    const std::size_t size = packet[3];
    accepted = packet[0] == 0xA5 && packet[1] == 0xD0 && size + 6 <= packet.size() &&
               load<std::uint16_t>(packet, size + 4) ==
                   packetChecksum(std::span(packet).first(size + 4), kPacketExtra);
    if (!accepted) return {};
    std::size_t answerSize = 0;
    switch (packet[2]) {
        case 0x03:
            answerSize = 33;
            break;
        case 0x04:
            answerSize = 2;
            break;
        case 0x30:
            wanted_.yaw = wanted_.pitch = wanted_.roll = 0;
            break;
        case 0x32:
            break;
        case 0x40:
            answerSize = 3;
            break;
        case 0x41:
            answerSize = 1;
            break;
        default:
            accepted = false;
            return {};
    }
    Bytes answer(262);
    answer[0] = 0xA5;
    answer[1] = 0xD0;
    answer[2] = packet[2];
    answer[3] = static_cast<std::uint8_t>(answerSize);
    if (packet[2] == 0x03) store<std::uint32_t>(answer, 4, 10203);
    if (packet[2] == 0x40) answer[6] = 1;
    store(answer, answerSize + 4, packetChecksum(std::span(answer).first(answerSize + 4), kPacketExtra));
    return answer;
}

void Camera::writeCurve(const Bytes& value) {
    const std::size_t first = value[0] * 2u;
    if (value[1] != 0)
        std::copy_n(value.begin() + 3, std::min<std::size_t>(252, curve_.size() - first),
                    curve_.begin() + first);
}

Bytes Camera::readCurve() {
    Bytes value = kept('A', 16);  // The page that was asked for last, with the flags of the last curve.
    const std::size_t first = value[0] * 2u;
    std::fill(value.begin() + 3, value.end(), 0);
    std::copy_n(curve_.begin() + first, std::min<std::size_t>(252, curve_.size() - first), value.begin() + 3);
    return value;
}

bool Camera::changeTemplate(const Bytes& value) {
    enum Operation { Remove, Store, Apply };
    Bytes& status = kept('B', 4);
    auto stored = load<std::uint64_t>(status, 2);
    const int id = value[1];
    if (id >= 64 || value[10] > Apply) return false;
    if (value[10] == Remove) {
        stored = load<std::uint64_t>(value, 2);
        std::erase_if(templates_, [&](const auto& item) { return !(stored >> item.first & 1); });
    } else if (value[10] == Store) {
        stored |= std::uint64_t{1} << id;
        templates_[id] = standard_;
    } else {
        if (!(stored >> id & 1)) return false;
        templateToApply_ = {now() + Time(0.5), id};
    }
    status[0] = value[0];
    status[1] = value[1];
    store(status, 2, stored);
    return true;
}

Camera::Answer Camera::readEvent(bool onlyLength) {
    // Each piece is reported with a length of its own, the last is a lone zero; then the control is as long
    // as before.
    if (!eventBeingRead_) return {.value = Bytes(255), .length = 255};
    std::string& left = *eventBeingRead_;
    const std::string piece = left.substr(0, kEventPiece);
    Answer answer{.value = Bytes(piece.size() + 1), .length = piece.size() + 1};
    storeText(answer.value, 0, piece.size(), piece);
    if (onlyLength) return answer;
    if (left.empty()) {
        eventBeingRead_.reset();
    } else {
        left.erase(0, piece.size());
    }
    return answer;
}

bool Camera::writePreset(const Bytes& value) {
    const int index = value[0];
    const int slot = index >= kAskForSlot ? index - kAskForSlot : index;
    if (slot >= kSlots) return false;
    kept('C', 28)[0] = static_cast<std::uint8_t>(slot);  // The next question is about this one.
    if (index >= kAskForSlot) return true;
    presets_[static_cast<std::size_t>(slot)] = value[1] == 0 ? emptyPreset(slot) : value;
    return true;
}

void Camera::followTarget() {
    constexpr int kAutoTracking = 1;
    if (mode_ == kAutoTracking && target_ && targetYaw_ && !model_.host) wanted_.yaw = *targetYaw_;
}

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
        const double scale = 2 * room::kHalfWidth / (shown_.zoom / 100);
        constexpr double kTenths = 572.9577951308232;
        targetYaw_ = shown_.yaw + std::atan((nearest->x + nearest->width / 2 - 0.5) * scale) * kTenths;
        followTarget();
    }
    return true;
}

Camera::Answer Camera::readUnit(char unit, int selector, bool onlyLength) {
    Bytes value = kept(unit, selector);
    const auto is = [&](char wantedUnit, int wantedSelector) {
        return unit == wantedUnit && selector == wantedSelector;
    };

    if (is('A', 2) && !onlyLength) value = videoMode();
    if (is('A', 3)) {
        storeText(value, 0, 31, std::string(model_.friendlyName));
        value[32] = 1;
        storeText(value, 33, 64, uuid_);
        storeText(value, 97, 64, firmware_);
    }
    if (is('A', 8)) {
        const auto there = people();
        value[1] = static_cast<std::uint8_t>(std::min<std::size_t>(there.size(), 12));
        for (std::size_t i = 0; i < value[1]; ++i)
            store(value, 2 + i * 20, there[i]);
    }
    if (is('A', 11)) {
        value[3] = streams_ > 0 || busy_ || scriptedStreaming_;
        value[4] = upgrading_;
    }
    if (is('A', 16)) value = readCurve();
    if (is('A', 20)) {
        const auto there = people();
        value[0] = static_cast<std::uint8_t>(std::min<std::size_t>(there.size(), 10));
        for (std::size_t i = 0; i < value[0]; ++i)
            store(value, 1 + i * 16, there[i]);
    }
    if (is('A', 26)) {
        store(value, 0, static_cast<std::int32_t>(std::lround(wanted_.yaw * 360)));
        store(value, 4, static_cast<std::int32_t>(std::lround(wanted_.pitch * 360)));
    }
    if (is('A', 28)) {
        store(value, 0, pictureSize_);
        store(value, 8, static_cast<std::uint16_t>(fps_));
    }
    if (is('B', 1)) store(value, 4, static_cast<std::int32_t>(events_.size()));
    if (is('B', 2)) return readEvent(onlyLength);
    if (is('B', 24)) {
        const auto there = people();
        value[0] = static_cast<std::uint8_t>(std::min<std::size_t>(there.size(), 6));
        for (std::size_t i = 0; i < value[0]; ++i) {
            const auto ten = [](float f) { return static_cast<std::uint16_t>(std::lround(f * 10000)); };
            const Person& p = there[i];
            store(value, 1 + i * 8, std::array{ten(p.x), ten(p.y), ten(p.width), ten(p.height)});
        }
    }
    if (is('C', 28)) value = presets_[value[0]];
    return {.value = value, .length = value.size()};
}

bool Camera::writeUnit(char unit, int selector, const Bytes& value) {
    Bytes& old = kept(unit, selector);
    if (unit == 'A') {
        switch (selector) {
            case 2:
                setVideoMode(value);
                return true;
            case 3:
            case 8:
            case 11:
            case 20:
            case 28:
                if (selector == 8) old[0] = value[0];
                return selector != 8 || value[0] <= 2;
            case 4: {
                bool accepted = false;
                Bytes answer = gimbalAnswer(value, accepted);
                if (accepted) old = std::move(answer);
                return accepted;
            }
            case 10:
                old[0] = value[0];
                return value[0] == 1 || value[0] == 2;
            case 14:
                if (value[0] != 0x81) return false;
                resetSettings();
                standard_.clear();
                for (int bit = 0; bit <= 30; ++bit)
                    changedHere(bit);
                return true;
            case 15:
                old[0] = value[0];
                return true;
            case 16:
                writeCurve(value);
                break;
            case 17:
                if (value[0] != 0 && value[0] != 3 && value[0] != 4) return false;
                if (value[0] != 0) leaving_ = {now() + Time(0.3), value[0] == 3 ? Bus::Vendor : Bus::Disk};
                return true;
            case 21:
                return chooseTarget(value);
            case 22: {
                const auto speed = [&](std::size_t at) {
                    const double perSecond = value[at + 1] * 60.0;  // Tenths of a degree.
                    return value[at] == 255 ? perSecond : value[at] == 0 ? 0 : -perSecond;
                };
                panSpeed_ = speed(0);
                tiltSpeed_ = speed(2);
                break;
            }
            case 26:
                wanted_.yaw = std::clamp(load<std::int32_t>(value, 0) / 360.0, -1800.0, 1800.0);
                wanted_.pitch = std::clamp(load<std::int32_t>(value, 4) / 360.0, -900.0, 900.0);
                return true;
            case 30:
                if (value[0] != 1 && value[0] != 2) return false;
                break;
            default:
                break;
        }
    }
    if (unit == 'B') {
        switch (selector) {
            case 1:
            case 24:
            case 30:
                return true;
            case 2: {
                const auto record = load<std::int32_t>(value, 0);
                if (record < 1 || record > static_cast<std::int32_t>(events_.size())) return false;
                eventBeingRead_ = events_[static_cast<std::size_t>(record - 1)];
                events_.erase(events_.begin() + record - 1);
                return true;
            }
            case 4:
                return changeTemplate(value);
            case 5:
                if (value[0] >= 64) return false;
                if (value[1] == 1) {
                    templateNames_[value[0]] = value;
                    break;
                }
                old.assign(128, 0);
                if (const auto name = templateNames_.find(value[0]); name != templateNames_.end())
                    old = name->second;
                old[0] = value[0];
                old[1] = 1;
                return true;
            case 15:
                old[0] = old[1] = value[0];
                return value[0] <= 1;
            case 19:
                hostX_ = load<std::uint16_t>(value, 2);
                hostY_ = load<std::uint16_t>(value, 4);
                wanted_.zoom = std::clamp<int>(load<std::uint16_t>(value, 0), 100, 400);
                break;
            case 20:
                if (value[0] > 2) return false;
                break;
            case 22:
                if (value[0] > 8) return false;
                break;
            case 31:
                if (value[0] > 3) return false;
                break;
            default:
                break;
        }
    }
    if (unit == 'C') {
        if (selector == 3) return false;
        if (selector == 28) return writePreset(value);
        if (selector == 6 || selector == 7 || selector == 29 || selector == 30) {
            const int index = value[0] >= kAskForSlot ? value[0] - kAskForSlot : value[0];
            Bytes& record = presetRecords_[{selector, index}];
            if (value[0] < kAskForSlot) record = value;
            old = record;
            old.resize(value.size());
            old[0] = static_cast<std::uint8_t>(index);
            return true;
        }
    }
    old = value;
    return true;
}
