#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "camsim/bytes.h"
#include "camsim/parts/own_clock.h"
#include "camsim/parts/standard_controls.h"
#include "camsim/view.h"

// What a camera keeps for programs, and what they reach in more than one step. Where a write returns bytes,
// they are the answer to the read that follows; nothing is a refusal.

[[nodiscard]] std::optional<Bytes> exchangeGimbalPacket(const Bytes& packet, Motion& motion);

/// 256 levels from 0 to 1023, which travel in pages.
class ToneCurve {
public:
    ToneCurve();

    void write(const Bytes& page);
    /// `page` is the one that was written last.
    [[nodiscard]] Bytes read(Bytes page) const;
    [[nodiscard]] Look::Curve inBytes() const;

private:
    Bytes levels_ = Bytes(512);
};

/// Sets of standard values under an id and a name.
class Templates {
public:
    /// `status` is the answer so far.
    [[nodiscard]] std::optional<Bytes> change(const Bytes& value, Bytes status,
                                              const StandardValues& standard, OwnClock::Time now);
    [[nodiscard]] std::optional<Bytes> name(const Bytes& value);
    /// A template takes effect a moment after it was asked for.
    void advance(StandardValues& standard, OwnClock::Time now);

private:
    std::map<int, StandardValues::All> values_;
    std::map<int, Bytes> names_;
    std::optional<std::pair<OwnClock::Time, int>> toApply_;
};

/// The places in which a camera keeps its presets.
class PresetSlots {
public:
    PresetSlots();

    [[nodiscard]] std::optional<Bytes> writePreset(const Bytes& value);
    /// The further records of a slot, a selector each.
    [[nodiscard]] Bytes writeRecord(int selector, const Bytes& value);
    [[nodiscard]] const Bytes& preset(std::size_t slot) const;

private:
    std::vector<Bytes> presets_;
    std::map<std::pair<int, int>, Bytes> records_;
};

/// Texts that the camera wants a program to read, piece by piece.
class Events {
public:
    void add(std::string text) { waiting_.push_back(std::move(text)); }
    [[nodiscard]] std::size_t count() const { return waiting_.size(); }
    /// Counts from 1.
    bool choose(int record);
    [[nodiscard]] Bytes nextPiece(bool onlyLooking);

private:
    std::vector<std::string> waiting_;
    std::optional<std::string> beingRead_;  ///< What is left of it.
};
