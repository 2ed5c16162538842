/*
 * Holds the controls whose values are records with a layout of their own: gimbal packets, tone
 * curve pages, templates, preset slots and event texts. Requests come in as raw bytes whose
 * leading bytes pick the command, page or slot; where a request can be refused, an empty optional
 * says so. Two of the classes work in steps: a template asked for takes effect in a later
 * advance(), and an event's text can be read only after choose(). The classes share no state with
 * each other.
 */
#include "camsim/parts/records.h"

#include <algorithm>
#include <span>

namespace {

/// CRC-16/MCRF4XX over the packet and one byte more.
std::uint16_t packetChecksum(std::span<const std::uint8_t> bytes) {
    constexpr std::uint8_t kPacketExtra = 0x2F;
    // Starts from all ones and takes the low bit of each byte first, which is why the polynomial
    // 0x1021 appears mirrored as 0x8408.
    std::uint16_t crc = 0xFFFF;
    const auto add = [&](std::uint8_t byte) {
        crc ^= byte;
        for (int bit = 0; bit < 8; ++bit)
            crc = static_cast<std::uint16_t>(crc & 1 ? (crc >> 1) ^ 0x8408 : crc >> 1);
    };
    for (const std::uint8_t byte : bytes)
        add(byte);
    // This byte is not part of the packet, so a plain checksum over the packet's bytes alone does
    // not match.
    add(kPacketExtra);
    return crc;
}

constexpr std::size_t kCurvePage = 252;
constexpr int kSlots = 10;
constexpr int kAskForSlot = 100;  // An index from here on asks for the slot instead of changing it.
constexpr std::size_t kEventPiece = 200;

Bytes emptyPreset(int slot) {
    Bytes preset(127);
    preset[0] = static_cast<std::uint8_t>(slot);
    // With -1 an empty slot differs from one that is aimed at 0.
    for (const std::size_t angle : {103u, 107u, 111u})
        store<std::int32_t>(preset, angle, -1);
    return preset;
}

}  // namespace

std::optional<Bytes> exchangeGimbalPacket(const Bytes& packet, Motion& motion) {
    // Counts the payload only. Four bytes stand before it and two of checksum after it, so a size
    // of 33 makes 39 bytes. The packet must have at least four bytes to be looked at here.
    const std::size_t size = packet[3];
    // The size is compared before the checksum is loaded, which keeps that load within the packet.
    if (packet[0] != 0xA5 || packet[1] != 0xD0 || size + 6 > packet.size() ||
        load<std::uint16_t>(packet, size + 4) != packetChecksum(std::span(packet).first(size + 4))) {
        return std::nullopt;
    }
    std::size_t answerSize = 0;
    switch (packet[2]) {
        case 0x03:
            answerSize = 33;
            break;
        case 0x04:
            answerSize = 2;
            break;
        case 0x30:
            // Yaw, pitch and roll go back to 0, and only the zoom is carried over.
            motion.wanted = {.zoom = motion.wanted.zoom};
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
            return std::nullopt;
    }
    Bytes answer(262);
    answer[0] = 0xA5;
    answer[1] = 0xD0;
    answer[2] = packet[2];
    answer[3] = static_cast<std::uint8_t>(answerSize);
    if (packet[2] == 0x03) store<std::uint32_t>(answer, 4, 10203);
    if (packet[2] == 0x40) answer[6] = 1;
    // Must come after all other stores, since it covers them. For command 0x03 it covers 37 bytes
    // and lands at offset 37.
    store(answer, answerSize + 4, packetChecksum(std::span(answer).first(answerSize + 4)));
    return answer;
}

ToneCurve::ToneCurve() {
    // Levels run from 0 to 1020 in steps of 4, so inBytes() turns this first curve into exactly i
    // for each i.
    for (std::size_t i = 0; i < 256; ++i)
        store(levels_, i * 2, static_cast<std::uint16_t>(i * 4));
}

Look::Curve ToneCurve::inBytes() const {
    Look::Curve curve;
    for (std::size_t i = 0; i < curve.size(); ++i)
        curve[i] = static_cast<std::uint8_t>(std::min(load<std::uint16_t>(levels_, i * 2) / 4, 255));
    return curve;
}

void ToneCurve::write(const Bytes& page) {
    // The first byte counts levels of two bytes each. A page from level 126 starts at byte 252;
    // one from level 252 starts at 504, and of the 512 bytes only 8 are left to copy.
    const std::size_t first = page[0] * 2u;
    if (page[1] != 0)
        std::copy_n(page.begin() + 3, std::min(kCurvePage, levels_.size() - first), levels_.begin() + first);
}

Bytes ToneCurve::read(Bytes page) const {
    const std::size_t first = page[0] * 2u;
    // Clears what the request carried, so that a short last page ends in zeros. The three bytes
    // before stay as asked.
    std::fill(page.begin() + 3, page.end(), 0);
    std::copy_n(levels_.begin() + first, std::min(kCurvePage, levels_.size() - first), page.begin() + 3);
    return page;
}

std::optional<Bytes> Templates::change(const Bytes& value, Bytes status, const StandardValues& standard,
                                       OwnClock::Time now) {
    enum Operation { Remove, Store, Apply };
    auto stored = load<std::uint64_t>(status, 2);
    const int id = value[1];
    // The ids are bit numbers in a 64-bit word, and a shift by 64 or more would be undefined.
    if (id >= 64 || value[10] > Apply) return std::nullopt;
    if (value[10] == Remove) {
        // The value lists the templates that stay, not the one to drop: a word of 5 keeps 0 and 2
        // and erases the others.
        stored = load<std::uint64_t>(value, 2);
        std::erase_if(values_, [&](const auto& item) { return !(stored >> item.first & 1); });
    } else if (value[10] == Store) {
        stored |= std::uint64_t{1} << id;
        values_[id] = standard.all();
    } else {
        if (!(stored >> id & 1)) return std::nullopt;
        // Only noted here, and carried out by advance() half a second later. A second request
        // before then replaces this one.
        toApply_ = {now + OwnClock::Time(0.5), id};
    }
    status[0] = value[0];
    status[1] = value[1];
    store(status, 2, stored);
    return status;
}

std::optional<Bytes> Templates::name(const Bytes& value) {
    const int id = value[0];
    if (id >= 64) return std::nullopt;
    if (value[1] == 1) names_[id] = value;
    const auto name = names_.find(id);
    // An id without a name is no failure: it gets zeros of the same length, with the id and a 1 in
    // front.
    Bytes answer = name == names_.end() ? Bytes(value.size()) : name->second;
    answer[0] = value[0];
    answer[1] = 1;
    return answer;
}

void Templates::advance(StandardValues& standard, OwnClock::Time now) {
    if (!toApply_ || now < toApply_->first) return;
    // The template may have been removed while it waited; then the settings stay as they are.
    if (const auto stored = values_.find(toApply_->second); stored != values_.end())
        standard.restore(stored->second);
    toApply_.reset();
}

PresetSlots::PresetSlots() {
    for (int slot = 0; slot < kSlots; ++slot)
        presets_.push_back(emptyPreset(slot));
}

const Bytes& PresetSlots::preset(std::size_t slot) const {
    return presets_[std::min(slot, presets_.size() - 1)];
}

std::optional<Bytes> PresetSlots::writePreset(const Bytes& value) {
    // 103 asks for slot 3, while 3 changes it, or empties it when the second byte is 0. Values
    // from 10 to 99 and from 110 on are refused.
    const bool asks = value[0] >= kAskForSlot;
    const int slot = asks ? value[0] - kAskForSlot : value[0];
    if (slot >= kSlots) return std::nullopt;
    Bytes& preset = presets_[static_cast<std::size_t>(slot)];
    if (!asks) preset = value[1] == 0 ? emptyPreset(slot) : value;
    return preset;
}

Bytes PresetSlots::writeRecord(int selector, const Bytes& value) {
    const bool asks = value[0] >= kAskForSlot;
    const int slot = asks ? value[0] - kAskForSlot : value[0];
    Bytes& record = records_[{selector, slot}];
    if (!asks) record = value;
    // A record asked for before it was ever written is new and empty, so it needs its length
    // before the slot can go into its first byte.
    record.resize(value.size());
    record[0] = static_cast<std::uint8_t>(slot);
    return record;
}

// Records count from 1. The chosen one leaves the queue, so those behind it move down by one, and
// it replaces a text that was not read to its end.
bool Events::choose(int record) {
    if (record < 1 || record > static_cast<int>(waiting_.size())) return false;
    beingRead_ = waiting_[static_cast<std::size_t>(record - 1)];
    waiting_.erase(waiting_.begin() + record - 1);
    return true;
}

/// Each piece has a length of its own, the last is a lone zero; then the control is as long as before.
Bytes Events::nextPiece(bool onlyLooking) {
    if (!beingRead_) return Bytes(255);
    // A text of 450 bytes comes as pieces of 201, 201 and 51 bytes, each with a zero at its end,
    // then the lone zero; after that the answer is 255 zeros again.
    const std::string text = beingRead_->substr(0, kEventPiece);
    Bytes piece(text.size() + 1);
    storeText(piece, 0, text.size(), text);
    // Leaves before anything is erased, so asking for the length and then reading gives the same
    // piece.
    if (onlyLooking) return piece;
    beingRead_->erase(0, text.size());
    if (text.empty()) beingRead_.reset();
    return piece;
}
