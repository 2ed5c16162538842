/*
 * Reads and sets single camera controls by name. The table kControls ties each name to functions
 * that read it, write it and, for some, make it automatic. Small templates turn two kinds of
 * camera calls, those that take a control number and those with a method per picture value, into
 * function pointers of one shape. Reading looks up one name or walks through the table; setting
 * checks a number against the limits the camera reports before it writes.
 */
#include <algorithm>
#include <array>
#include <cstdio>

#include "camctl/commands.h"
#include "foundation/number.h"
#include "platform/devices/video_input.h"

namespace camctl {
namespace {

using Standard = uvc::UVCCameraZeruzezera;
using uvc::UVCControlRange;

// Each function returns false when the camera refuses. read fills in the limits together with the
// current value, so callers need a single call for both.
struct Control {
    const char* name;
    bool (*read)(Standard& camera, UVCControlRange& range, bool& automatic);
    bool (*write)(Standard& camera, std::int32_t value);
    bool (*makeAutomatic)(Standard& camera);  ///< Missing where the camera has no automatic mode.
};

template <platform::CameraControl number>
bool readNumbered(Standard& camera, UVCControlRange& range, bool& automatic) {
    std::int32_t flags = 0;
    if (!camera.GetCameraControlRange(number, range)) return false;
    // Comes after the range call, which gets the whole struct to fill and could overwrite the
    // current value stored here.
    if (!camera.GetCameraControl(number, range.value, flags)) return false;
    // Tests a single bit, so other flags may be set beside it.
    automatic = (flags & platform::kControlAutomatic) != 0;
    return true;
}

template <platform::CameraControl number>
bool writeNumbered(Standard& camera, std::int32_t value) {
    // The manual flag goes along with the number, so a control that was automatic is asked to hold
    // this value.
    return camera.SetCameraControl(number, value, platform::kControlManual);
}

// The method is a template argument, not a captured value, so each instance is a plain function
// that fits into the table. One call brings limits, value and flags.
template <auto read>
bool readPicture(Standard& camera, UVCControlRange& range, bool& automatic) {
    if (!(camera.*read)(range)) return false;
    automatic = range.flags == platform::kControlAutomatic;
    return true;
}

template <auto write>
bool writePicture(Standard& camera, std::int32_t value) {
    return (camera.*write)(value);
}

template <auto enable>
bool makeAutomatic(Standard& camera) {
    return (camera.*enable)(true);
}

bool readPowerLine(Standard& camera, UVCControlRange& range, bool& automatic) {
    // The call below yields just the value, so the limits are written here. They must be set
    // first, because this assignment replaces the whole struct, value included.
    range = {.max = 3, .step = 1, .default_value = 3};
    automatic = false;
    return camera.GetPowerLineFrequency(range.value);
}

using enum platform::CameraControl;
// Order matters for output: get prints the controls in this order, and the message about an
// unknown name lists them so. A nullptr at the end makes "set NAME auto" a wrong command line for
// that control.
constexpr std::array kControls = {
    Control{"pan", readNumbered<Pan>, writeNumbered<Pan>, nullptr},
    Control{"tilt", readNumbered<Tilt>, writeNumbered<Tilt>, nullptr},
    Control{"roll", readNumbered<Roll>, writeNumbered<Roll>, nullptr},
    Control{"zoom", readNumbered<Zoom>, writeNumbered<Zoom>, nullptr},
    Control{"focus", readNumbered<Focus>, writeNumbered<Focus>, makeAutomatic<&Standard::EnableAutoFocus>},
    Control{"exposure", readNumbered<Exposure>, writeNumbered<Exposure>,
            makeAutomatic<&Standard::EnableAutoExposure>},
    Control{"brightness", readPicture<&Standard::GetBrightnessRange>, writePicture<&Standard::SetBrightness>,
            nullptr},
    Control{"contrast", readPicture<&Standard::GetContrastRange>, writePicture<&Standard::SetContrast>,
            nullptr},
    Control{"saturation", readPicture<&Standard::GetSaturationRange>, writePicture<&Standard::SetSaturation>,
            nullptr},
    Control{"sharpness", readPicture<&Standard::GetSharpnessRange>, writePicture<&Standard::SetSharpness>,
            nullptr},
    Control{"white_balance", readPicture<&Standard::GetWhiteBalanceRange>,
            writePicture<&Standard::SetWhiteBalance>, makeAutomatic<&Standard::SetAutoWhiteBalance>},
    Control{"power_line", readPowerLine,
            [](Standard& camera, std::int32_t value) { return camera.SetPowerLineFrequency(value); },
            nullptr},
};

// The pointer leads into the constant table and stays valid. On an unknown name the message has
// already been printed, so callers just return kWrongWords.
const Control* find(const std::string& name) {
    const auto control = std::ranges::find_if(kControls, [&](const Control& c) { return c.name == name; });
    if (control != kControls.end()) return &*control;
    std::string names;
    for (const Control& known : kControls)
        names += std::string(" ") + known.name;
    fail(kWrongWords, "there is no control " + name + ", only" + names);
    return nullptr;
}

Result showAll(Standard& camera) {
    bool complete = true;
    // One unreadable control doesn't stop the rest from being printed, but it turns the exit code
    // into kFailed.
    for (const Control& control : kControls) {
        UVCControlRange range;
        bool automatic = false;
        if (control.read(camera, range, automatic)) {
            // Five blanks take the place of " auto", so the limits line up in either case.
            std::printf("%-14s%6d%s  %d to %d, step %d, default %d\n", control.name, range.value,
                        automatic ? " auto" : "     ", range.min, range.max, range.step, range.default_value);
        } else {
            complete = false;
            fail(kFailed, std::string("the camera doesn't tell its ") + control.name);
        }
    }
    return complete ? kDone : kFailed;
}

}  // namespace

Result getControls(Camera& camera, Words words) {
    if (words.empty()) return showAll(camera.standard);
    const Control* control = find(words[0]);
    if (!control) return kWrongWords;
    UVCControlRange range;
    bool automatic = false;
    if (!control->read(camera.standard, range, automatic)) {
        return fail(kFailed, "the camera doesn't tell its " + words[0]);
    }
    // Prints the bare value, such as "50" or "50 auto", without the limits that the full list
    // shows.
    std::printf("%d%s\n", range.value, automatic ? " auto" : "");
    return kDone;
}

Result setControl(Camera& camera, Words words) {
    // Both words can be read without a check, because main turns away a set that hasn't exactly
    // two.
    const Control* control = find(words[0]);
    if (!control) return kWrongWords;
    const auto refused = [&] { return fail(kFailed, "the camera didn't take " + words[0] + " " + words[1]); };
    // Handled before the number is parsed, since automatic mode needs neither a value nor limits.
    if (words[1] == "auto") {
        if (!control->makeAutomatic) return fail(kWrongWords, words[0] + " has no automatic mode");
        return control->makeAutomatic(camera.standard) ? kDone : refused();
    }
    const auto value = text::number<int>(words[1]);
    if (!value) return fail(kWrongWords, words[1] + " is neither a number nor auto");
    UVCControlRange range;
    bool automatic = false;
    // Supplies the limits for the check below; a control that can't be read isn't written either.
    if (!control->read(camera.standard, range, automatic)) return refused();
    // Both ends are allowed: power_line takes 3, while 4 is answered with the limits and never
    // reaches the camera.
    if (*value < range.min || *value > range.max) {
        return fail(kFailed, words[0] + " goes from " + std::to_string(range.min) + " to " +
                                 std::to_string(range.max));
    }
    return control->write(camera.standard, *value) ? kDone : refused();
}

}  // namespace camctl
