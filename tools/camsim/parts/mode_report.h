#pragma once

#include <optional>

#include "camsim/bytes.h"
#include "camsim/parts/motion.h"

/// The control A2, which programs read again and again: video mode, position and status. Written, it sets
/// mode and position.
class ModeReport {
public:
    /// What the report tells of the camera's other parts.
    struct News {
        bool privacy = false;
        bool hasEvents = false;
        bool soundReady = false;
        bool heard = false;  ///< A program listens to the microphone.
        std::optional<std::size_t> scriptedLength;
    };

    ModeReport(const Model& model, const OwnClock& clock, Motion& motion)
        : model_(model), clock_(clock), motion_(motion) {}

    [[nodiscard]] Bytes read(const News& news);
    void write(const Bytes& value);
    /// For some seconds the report says that the camera itself changed the setting with this bit.
    void changedHere(int maskBit);
    /// As after plugging in.
    void restart();

    // Set by a script.
    bool staleMode = false;
    std::optional<int> scriptedStatus;
    std::uint16_t flags = 0;  ///< Bits of the status word.

private:
    [[nodiscard]] int status() const;
    [[nodiscard]] std::uint32_t mask() const { return clock_.now() < maskUntil_ ? mask_ : 0; }
    void putPosition(Bytes& value) const;
    void takePosition(const Bytes& value);

    const Model& model_;
    const OwnClock& clock_;
    Motion& motion_;
    Bytes whiteboard_ = Bytes(44);
    bool privacyReported_ = false;
    std::uint32_t mask_ = 0;
    OwnClock::Time maskUntil_{};
};
