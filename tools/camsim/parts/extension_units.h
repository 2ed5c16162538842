#pragma once

#include <map>
#include <optional>

#include "camsim/parts/bus.h"
#include "camsim/parts/faults.h"
#include "camsim/parts/mode_report.h"
#include "camsim/parts/records.h"
#include "camsim/parts/usage.h"

/// The units A, B and C. Their nodes are 1, 2 and 3.
inline constexpr platform::Guid kExtensionUnits[] = {
    platform::guid("{FAF1672D-B71B-4793-8C91-7B1C9B7F95F8}"),
    platform::guid("{E307E649-4618-A3FF-82FC-2D8B5F216773}"),
    platform::guid("{A8BD5DF2-1A98-474E-8DD0-D92672D194FA}")};

/// The three vendor units, A to C: what each selector keeps, takes and answers.
class ExtensionUnits {
public:
    /// The parts that some selectors tell of, or act on.
    struct Reach {
        const Identity& identity;
        const OwnClock& clock;
        const Faults& faults;
        const Usage& usage;
        Bus& bus;
        Motion& motion;
        ModeReport& report;
        StandardValues& standard;
        Events& events;
    };
    using Values = std::map<std::pair<char, int>, Bytes>;

    explicit ExtensionUnits(const Reach& reach);

    /// Nothing when this camera has no such selector. The other calls take only those that it has.
    [[nodiscard]] std::optional<std::size_t> lengthOf(char unit, int selector) const;
    /// With `onlyLength` the read leaves no trace, and only the answer's size counts.
    [[nodiscard]] Bytes read(char unit, int selector, bool onlyLength);
    /// False when the camera refuses.
    bool write(char unit, int selector, const Bytes& value);
    /// Changes the first bytes of a value as if on the camera itself, which then reports that.
    bool changeHere(char unit, int selector, const Bytes& start);
    void advance() { templates_.advance(reach_.standard, reach_.clock.now()); }

    [[nodiscard]] const Values& values() const { return values_; }
    /// One of the switches in the word of A27.
    [[nodiscard]] bool function(int bit) const;
    [[nodiscard]] bool privacy() const { return values_.at({'B', 15})[0] == 1; }
    void setPrivacy(bool on) { kept('B', 15) = {on, on}; }
    /// What all settings, the standard ones too, do to the picture.
    [[nodiscard]] Look look() const;

private:
    Bytes& kept(char unit, int selector) { return values_[{unit, selector}]; }
    void resetSettings();
    [[nodiscard]] ModeReport::News news() const;
    [[nodiscard]] Bytes deviceInfo() const;
    /// Where somebody is in the picture, which the camera may mirror.
    [[nodiscard]] Person inPicture(Person person) const;
    [[nodiscard]] std::vector<Person> people() const;
    bool switchUsbMode(int mode);

    Reach reach_;
    Values values_;
    ToneCurve curve_;
    Templates templates_;
    PresetSlots presets_;
};
