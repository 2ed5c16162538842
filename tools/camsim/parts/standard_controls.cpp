/*
 * Reads and writes the standard controls' current values. Position controls live in the motion's
 * wanted place, in the motion's own units; the others live in a map that holds just what was set,
 * so a missing entry answers with the range's default. A refused write changes nothing.
 */
#include "camsim/parts/standard_controls.h"

#include <cmath>

namespace {

/// Pan, tilt, roll and zoom: where the motion keeps each, and how many of its units are one of the control's.
constexpr std::pair<double Motion::Position::*, int> kPosition[] = {{&Motion::Position::yaw, 10},
                                                                    {&Motion::Position::pitch, 10},
                                                                    {&Motion::Position::roll, 1},
                                                                    {&Motion::Position::zoom, 1}};

bool canBeAutomatic(const StandardControl& control) {
    return control.range.capabilities & platform::kControlAutomatic;
}

}  // namespace

StandardValues::Value StandardValues::get(int set, int number) const {
    if (isPosition(set, number)) {
        const auto [member, units] = kPosition[number];
        // The wanted place can fall between two units of the control, so it is rounded: a yaw of
        // 126 reads as 13.
        return {.value = static_cast<std::int32_t>(std::lround(motion_.wanted.*member / units))};
    }
    if (const auto found = values_.find({set, number}); found != values_.end()) return found->second;
    const StandardControl& control = *findStandard(set, number);
    return {.value = control.range.defaultValue, .automatic = canBeAutomatic(control)};
}

bool StandardValues::set(const StandardControl& control, Value wanted) {
    // Filled in before the range check, so that the number sent along with an automatic setting
    // can't make the write fail.
    if (wanted.automatic) wanted.value = get(control.set, control.number).value;
    if (wanted.automatic && !canBeAutomatic(control)) return false;
    if (wanted.value < control.range.min || wanted.value > control.range.max) return false;
    if (isPosition(control.set, control.number)) {
        const auto [member, units] = kPosition[control.number];
        // Pan 30 becomes a wanted yaw of 300.
        motion_.wanted.*member = wanted.value * units;
    } else {
        values_[{control.set, control.number}] = wanted;
    }
    return true;
}
