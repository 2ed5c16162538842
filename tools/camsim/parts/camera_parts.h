#pragma once

#include <deque>
#include <set>
#include <string>

#include "camsim/parts/extension_units.h"
#include "camsim/parts/vendor_usb.h"

/// All that a simulated camera is made of. Each part knows only those above it here.
///
/// Settings, presets, templates and the identity outlive an unplugging; mode, position and status start anew.
struct CameraParts {
    Identity identity;
    OwnClock clock;
    Faults faults;
    Usage usage;
    Events events;
    std::deque<std::string> commands;  ///< The writes that it received.
    int requests = 0;                  ///< All that it was asked or told.
    std::set<std::string> unknown;     ///< What this model doesn't have, and was asked for.
    Bus bus{identity, clock};
    Motion motion{identity.model, clock};
    ModeReport report{identity.model, clock, motion};
    StandardValues standard{motion};
    ExtensionUnits units{{identity, clock, faults, usage, bus, motion, report, standard, events}};
    VendorUsb usb{identity, bus};

    [[nodiscard]] Motion::Circumstances circumstances() const {
        return {.privacy = units.privacy(), .inRoom = usage.footage.scene == Footage::kRoom};
    }
    void restart() {
        motion.restart();
        report.restart();
    }
};
