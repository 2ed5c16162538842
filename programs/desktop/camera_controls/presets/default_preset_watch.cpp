/*
 * Rearms the one turn that takeTurn() gives out when use returns after a sleep, judging by times
 * that the caller supplies.
 */
#include "desktop/camera_controls/presets/default_preset_watch.h"

#include <utility>

#include "desktop/common/log.h"

namespace Webcam {

bool DefaultPresetWatch::takeTurn() {
    return !std::exchange(applied_, true);
}

void DefaultPresetWatch::noteInUse(bool inUse, platform::clock::Duration now) {
    constexpr std::chrono::seconds kFallsAsleep{10};
    if (inUse) {
        idleSince_.reset();
        if (!std::exchange(asleep_, false)) return;
        noteWaking();
        LOG_I() << "reset default preset auto apply flag after device wake";
    } else if (!idleSince_) {
        // Later reports of disuse measure from here: idle at 5 s and again at 15 s is a sleep, but
        // idle at 5 s and in use at 20 s isn't.
        idleSince_ = now;
    } else if (!asleep_ && now - *idleSince_ >= kFallsAsleep) {
        asleep_ = true;
        LOG_I() << "device entered preset-recover sleep state";
    }
}

}  // namespace Webcam
