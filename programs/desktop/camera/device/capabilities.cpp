/*
 * Decides what a camera can do from its model and firmware version. Each row of the table pairs a
 * capability with six rules, one for each kind of camera. The constructor walks the rows, lets
 * Row::of pick the column by generation and by host or gimbal, runs that rule on the version and
 * stores the answer as a bit. Rules are plain functions of the version text, so fixed answers and
 * thresholds fit the same table.
 */
#include "desktop/camera/device/capabilities.h"

#include <functional>
#include <vector>

#include "uvc/firmware_version.h"

namespace Webcam {
namespace {

/// Whether a model can do something with this firmware. The rules compare versions in different ways, and
/// each threshold is set for the rule that it stands with.
using Rule = std::function<bool(const QString& version)>;

/// For firmware above the threshold. Versions are compared as text, without their fourth number.
Rule above(const char* threshold) {
    // The lambda keeps the bare pointer, not a copy of the text, so a threshold must outlive its
    // rule. The string literals used below do.
    return
        [=](const QString& version) { return uvc::CompareVersionString(version.toStdString(), threshold); };
}

Rule from(const char* threshold) {
    return [=](const QString& version) {
        return above(threshold)(version) ||
               version.compare(QLatin1String(threshold), Qt::CaseInsensitive) == 0;
    };
}

Rule aboveOrExactly(const char* threshold, const char* exception) {
    // Lets one single version through besides those above the threshold. It must match to the
    // letter, case included.
    return [=](const QString& version) {
        return above(threshold)(version) || version == QLatin1String(exception);
    };
}

Rule aboveByNumbers(const char* threshold) {
    // As text, 10 sorts before 9, but as a number after it, so a threshold can't be moved between
    // this rule and `above` unchecked.
    return [=](const QString& version) { return uvc::isAboveByNumbers(version.toStdString(), threshold); };
}

#pragma GCC diagnostic error "-Wmissing-field-initializers"  // Each column has its word in each row.

struct Row {
    Capability capability;
    Rule first, host2, gimbal2, host3, gimbal3, unknown;

    /// Those that are newer than the last columns can do what stands there.
    [[nodiscard]] const Rule& of(const uvc::CameraModel& model) const {
        // Generation 1 has one column for host and gimbal alike. A gimbal of generation 4 lands in
        // `default` and gets gimbal3. The result refers into the row and is valid only as long as
        // that exists.
        switch (model.generation) {
            case 0:
                return unknown;
            case 1:
                return first;
            case 2:
                return model.host ? host2 : gimbal2;
            default:
                return model.host ? host3 : gimbal3;
        }
    }
};

std::vector<Row> table() {
    using enum Capability;
    // These two ignore the version, so the model alone decides.
    const Rule yes = [](const QString&) { return true; };
    const Rule no = [](const QString&) { return false; };
    // Takes no threshold here; the limit lies within CompareFirmwareVersion.
    const Rule mature = [](const QString& version) {
        return uvc::CompareFirmwareVersion(version.toStdString());
    };

    // Stands in all six columns, so for ForcedVerticalAndRoll the firmware alone decides.
    const Rule roll = above("v1.3.1.8_build7");
    const Rule level = above("v2.5.8.8_build1");
    const Rule smart = above("v1.3.1.0_build0");
    const Rule ultraHd = aboveByNumbers("v1.1.3.5_build14");
    const Rule portrait = from("V3.2.7.8_build1");
    const Rule volume = above("v3.1.0.8_build1");
    const Rule remind2 = above("V3.2.6.8_build4");
    const Rule remind3 = above("V0.2.5.8_build1");
    const Rule presets2 = above("V3.2.6.8_build0");
    const Rule presets3 = above("V0.1.6.8_build0");
    const Rule ready = above("v3.0.3.8_build1");
    const Rule format = aboveOrExactly("v3.0.9.8_build1", "v3.0.8.8_build1");
    const Rule events = above("v3.0.1.8_build1");
    // Also decides how CameraReset works: a second-generation camera at or below this version gets
    // its settings one by one instead of a single command.
    const Rule resets = above("v2.5.6.8_build6");

    // clang-format off
    return {
        //                        first     second generation   third generation    any
        //                        model     host      gimbal    host      gimbal    other
        {PtzDrag,                 yes,      no,       yes,      no,       yes,      yes},
        {MovableWindow,           no,       yes,      no,       yes,      no,       no},
        {OverheadShot,            yes,      no,       no,       no,       no,       no},
        {RollAdjustment,          yes,      no,       no,       no,       no,       no},
        {ForcedVerticalAndRoll,   roll,     roll,     roll,     roll,     roll,     roll},
        {HorizontalCorrection,    no,       no,       level,    no,       yes,      no},
        {SmartAdjustment,         smart,    no,       yes,      no,       yes,      yes},

        {AutoTrack,               yes,      no,       yes,      no,       yes,      yes},
        {AutoFraming,             no,       yes,      yes,      yes,      yes,      yes},
        {TrackSpeed,              yes,      no,       yes,      no,       yes,      yes},
        {AreaTrack,               no,       no,       yes,      no,       yes,      no},
        {TrackAreaLimits,         no,       no,       no,       yes,      yes,      no},
        {SpeakTracking,           no,       no,       yes,      no,       yes,      no},
        {Highlighting,            no,       yes,      yes,      yes,      yes,      yes},
        {LongPeopleList,          no,       yes,      yes,      yes,      yes,      yes},

        {ImageFilters,            no,       yes,      yes,      yes,      yes,      yes},
        {ImageTemplate,           no,       yes,      yes,      yes,      yes,      yes},
        {MirrorVertically,        no,       yes,      yes,      yes,      yes,      yes},
        {PrivacyMode,             no,       yes,      yes,      yes,      yes,      yes},
        {HdrWithExposure,         no,       no,       no,       yes,      yes,      no},
        {HdrInAllFormats,         no,       yes,      yes,      yes,      yes,      yes},
        {HdrNeedsPause,           no,       no,       no,       yes,      yes,      no},
        {VirtualCamera,           no,       yes,      yes,      yes,      yes,      yes},

        {UltraHd30,               ultraHd,  yes,      yes,      yes,      yes,      yes},
        {ExtraFormats,            no,       yes,      yes,      yes,      yes,      yes},
        {HighFrameRates,          no,       portrait, portrait, yes,      yes,      portrait},
        {PortraitResolutionText,  no,       portrait, portrait, yes,      yes,      no},
        {PortraitLock,            yes,      no,       no,       no,       no,       no},
        {LowResolution,           no,       yes,      yes,      yes,      yes,      yes},

        {AudioSettings,           no,       yes,      yes,      yes,      yes,      yes},
        {UltimatePrivacy,         no,       no,       yes,      no,       no,       yes},
        {AiDenoise,               no,       yes,      yes,      yes,      yes,      yes},
        {AudioCaptureMode,        no,       yes,      yes,      no,       no,       yes},
        {SoundWall,               no,       no,       no,       yes,      yes,      no},
        {HostAdjustsVolume,       no,       volume,   volume,   yes,      yes,      no},
        {MeetingReminder,         no,       remind2,  remind2,  remind3,  remind3,  no},

        {FirmwarePreset,          no,       presets2, presets2, presets3, presets3, no},
        {PositionWithMode,        mature,   yes,      yes,      yes,      yes,      yes},
        {KeepsZoomWithMode,       mature,   mature,   mature,   mature,   mature,   mature},
        {TellsOfSleep,            no,       yes,      yes,      yes,      yes,      no},
        {AwakeForSound,           no,       no,       no,       yes,      yes,      no},

        {StateReport,             no,       yes,      yes,      yes,      yes,      yes},
        {ConnectionReport,        no,       ready,    ready,    yes,      yes,      ready},
        {FormatChangeReport,      format,   format,   format,   yes,      yes,      format},
        {UsageEvents,             events,   events,   events,   yes,      yes,      events},
        {DiskOpenCount,           no,       yes,      yes,      yes,      yes,      yes},
        {ExtendedSettings,        no,       yes,      yes,      yes,      yes,      yes},
        {ResetsItself,            no,       resets,   resets,   yes,      yes,      resets},

        {OwnGuide,                yes,      no,       no,       no,       no,       no},
        {ChineseHelp,             no,       yes,      yes,      yes,      yes,      yes},
    };
    // clang-format on
}

}  // namespace

// The answers hold for the version given here; other firmware needs them worked out anew.
Capabilities::Capabilities(const uvc::CameraModel& model, const QString& firmwareVersion) {
    // The loop keeps the temporary table alive to its end, so the references from `of` stay valid.
    // The number of the capability is the index of its bit, so the order of the rows doesn't
    // matter, and a capability without a row is not set here.
    for (const Row& row : table())
        bits_.set(static_cast<std::size_t>(row.capability), row.of(model)(firmwareVersion));
}

}  // namespace Webcam

#include "moc_capabilities.cpp"
