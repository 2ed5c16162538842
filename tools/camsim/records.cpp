// What the camera keeps for programs, and what they reach in more than one step: gimbal packets, the tone
// curve, templates, presets and records of events.
#include <algorithm>

#include "camsim/camera.h"

using namespace platform;

namespace {

/// CRC-16/MCRF4XX over the packet and one byte more.
std::uint16_t packetChecksum(std::span<const std::uint8_t> bytes) {
    // Fed in after the packet's own bytes, so a plain CRC over the same bytes doesn't match.
    constexpr std::uint8_t kPacketExtra = 0x2F;
    std::uint16_t crc = 0xFFFF;
    // Takes the lowest bit first, hence the shifts to the right and 0x8408, which is the
    // polynomial 0x1021 with its bits reversed.
    const auto add = [&](std::uint8_t byte) {
        crc ^= byte;
        for (int bit = 0; bit < 8; ++bit)
            crc = static_cast<std::uint16_t>(crc & 1 ? (crc >> 1) ^ 0x8408 : crc >> 1);
    };
    for (const std::uint8_t byte : bytes)
        add(byte);
    add(kPacketExtra);
    return crc;
}

constexpr int kSlots = 10;
constexpr int kAskForSlot = 100;  // An index from here on asks for the slot instead of changing it.
constexpr std::size_t kEventPiece = 200;

// Byte 1 stays zero, the mark by which writePreset() recognises a request to empty a slot.
Bytes emptyPreset(int slot) {
    Bytes preset(127);
    preset[0] = static_cast<std::uint8_t>(slot);
    for (const std::size_t angle : {103u, 107u, 111u})
        store<std::int32_t>(preset, angle, -1);
    return preset;
}

}  // namespace

// A packet is two start bytes, a command, the payload size, the payload and two checksum bytes. At
// least four bytes must be passed, for the size is read before the length is compared.
bool Camera::exchangeGimbalPacket(const Bytes& packet) {
    const std::size_t size = packet[3];
    // The length is tested before the checksum is loaded: a payload of 2 needs 8 bytes, with the
    // checksum at 6 covering the first 6.
    if (packet[0] != 0xA5 || packet[1] != 0xD0 || size + 6 > packet.size() ||
        load<std::uint16_t>(packet, size + 4) != packetChecksum(std::span(packet).first(size + 4))) {
        return false;
    }
    // Commands that leave this at zero are answered by a header and checksum alone.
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
            return false;
    }
    // The buffer has the same length for every command; byte 3 tells how much of it is payload.
    Bytes answer(262);
    answer[0] = 0xA5;
    answer[1] = 0xD0;
    answer[2] = packet[2];
    answer[3] = static_cast<std::uint8_t>(answerSize);
    if (packet[2] == 0x03) store<std::uint32_t>(answer, 4, 10203);
    if (packet[2] == 0x40) answer[6] = 1;
    // Must come after the payload is filled in, since the checksum covers it: for 0x40 it covers 7
    // bytes and lies at 7.
    store(answer, answerSize + 4, packetChecksum(std::span(answer).first(answerSize + 4)));
    kept('A', 4) = std::move(answer);  // For the read that follows.
    return true;
}

void Camera::writeCurve(const Bytes& value) {
    // The position counts in steps of two bytes, so 126 starts at byte 252, right behind the first
    // full page.
    const std::size_t first = value[0] * 2u;
    // With byte 1 zero the curve stays as it is, and the request only chooses the page for
    // readCurve().
    if (value[1] != 0)
        std::copy_n(value.begin() + 3, std::min<std::size_t>(252, curve_.size() - first),
                    curve_.begin() + first);
}

Bytes Camera::readCurve() {
    Bytes value = kept('A', 16);  // The page that was asked for last, with the flags of the last curve.
    const std::size_t first = value[0] * 2u;
    // Clears what a short last page doesn't reach, which would otherwise still show data of the
    // kept request.
    std::fill(value.begin() + 3, value.end(), 0);
    std::copy_n(curve_.begin() + first, std::min<std::size_t>(252, curve_.size() - first), value.begin() + 3);
    return value;
}

// The status holds the request's first two bytes, then a 64-bit mask with one bit for each stored
// template. A refused request leaves it untouched.
bool Camera::changeTemplate(const Bytes& value) {
    enum Operation { Remove, Store, Apply };
    Bytes& status = kept('B', 4);
    auto stored = load<std::uint64_t>(status, 2);
    const int id = value[1];
    // The id is used as a shift in the 64-bit mask, so it must stay below 64.
    if (id >= 64 || value[10] > Apply) return false;
    if (value[10] == Remove) {
        // The mask in the request names the templates to keep, not those to remove: 0b101 keeps 0
        // and 2 and erases the others.
        stored = load<std::uint64_t>(value, 2);
        std::erase_if(templates_, [&](const auto& item) { return !(stored >> item.first & 1); });
    } else if (value[10] == Store) {
        stored |= std::uint64_t{1} << id;
        templates_[id] = standard_;
    } else {
        if (!(stored >> id & 1)) return false;
        // Only notes what to apply and when; the standard values don't change here.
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
    // Asking for the length consumes nothing, so the read that follows gets the same piece.
    if (onlyLength) return answer;
    // An event of 450 bytes comes as 200, 200 and 50, then as the lone zero that ends it here.
    if (left.empty()) {
        eventBeingRead_.reset();
    } else {
        left.erase(0, piece.size());
    }
    return answer;
}

bool Camera::writePreset(const Bytes& value) {
    const int index = value[0];
    // 0 to 9 change a slot and 100 to 109 ask for one, 105 meaning slot 5; 10 to 99 fail the next
    // test.
    const int slot = index >= kAskForSlot ? index - kAskForSlot : index;
    if (slot >= kSlots) return false;
    kept('C', 28)[0] = static_cast<std::uint8_t>(slot);  // The next question is about this one.
    if (index >= kAskForSlot) return true;
    presets_[static_cast<std::size_t>(slot)] = value[1] == 0 ? emptyPreset(slot) : value;
    return true;
}

// Leaves exactly kSlots entries, which writePreset() relies on when it indexes them.
void Camera::clearPresets() {
    presets_.clear();
    for (int slot = 0; slot < kSlots; ++slot)
        presets_.push_back(emptyPreset(slot));
    presetRecords_.clear();
}

bool Camera::writePresetRecord(int selector, const Bytes& value) {
    const bool asks = value[0] >= kAskForSlot;
    const int slot = asks ? value[0] - kAskForSlot : value[0];
    Bytes& record = presetRecords_[{selector, slot}];
    if (!asks) record = value;
    // A record that was never written is empty at this point and becomes zeros of the requested
    // length.
    record.resize(value.size());
    record[0] = static_cast<std::uint8_t>(slot);
    kept('C', selector) = record;
    return true;
}

bool Camera::nameTemplate(const Bytes& value) {
    const int id = value[0];
    if (id >= 64) return false;
    if (value[1] == 1) templateNames_[id] = value;
    Bytes& answer = kept('B', 5);
    const auto name = templateNames_.find(id);
    // A template without a name is answered with zeros, as long as the request.
    answer = name == templateNames_.end() ? Bytes(value.size()) : name->second;
    answer[0] = value[0];
    answer[1] = 1;
    return true;
}

bool Camera::chooseEvent(int record) {
    if (record < 1 || record > static_cast<int>(events_.size())) return false;
    // Copied before it is erased. Later events then move up, so choosing record 1 again gives the
    // next one.
    eventBeingRead_ = events_[static_cast<std::size_t>(record - 1)];
    events_.erase(events_.begin() + record - 1);
    return true;
}
