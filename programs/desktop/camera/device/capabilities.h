#pragma once

#include <QObject>
#include <QString>
#include <bitset>

#include "uvc/camera_model.h"

namespace Webcam {
namespace CapabilityEnums {
Q_NAMESPACE

/// What only some cameras can do. Which models can, and from which firmware on, stands in one table in
/// capabilities.cpp; nobody else asks for a model or compares a version. QML knows it as "Capability".
enum class Capability {
    // Moving
    PtzDrag,
    MovableWindow,  ///< Has no gimbal: it pans and tilts by moving a window in the sensor's image.
    OverheadShot,
    RollAdjustment,
    ForcedVerticalAndRoll,
    HorizontalCorrection,
    SmartAdjustment,

    // Following people
    AutoTrack,
    AutoFraming,
    TrackSpeed,
    AreaTrack,
    TrackAreaLimits,  ///< Knows the area that it may look at.
    SpeakTracking,
    Highlighting,
    LongPeopleList,  ///< Tells the people in view with the newer command.

    // Picture
    ImageFilters,
    ImageTemplate,
    MirrorVertically,
    PrivacyMode,
    HdrWithExposure,  ///< The exposure can still be set while HDR is on.
    HdrInAllFormats,
    HdrNeedsPause,  ///< Needs a moment between two switches of HDR.
    VirtualCamera,

    // Formats
    UltraHd30,
    ExtraFormats,  ///< 360p, and 4K upright.
    HighFrameRates,
    PortraitResolutionText,  ///< Its switch for upright pictures has nothing to do with frame rates.
    PortraitLock,            ///< Can be kept to upright pictures.
    LowResolution,

    // Sound
    AudioSettings,
    UltimatePrivacy,  ///< Its privacy mode can take its microphone along.
    AiDenoise,
    AudioCaptureMode,
    SoundWall,
    HostAdjustsVolume,
    MeetingReminder,

    // Presets
    FirmwarePreset,     ///< Keeps the positions of presets itself.
    PositionWithMode,   ///< Takes a position along with a mode.
    KeepsZoomWithMode,  ///< Doesn't lose its zoom when the mode changes.
    TellsOfSleep,       ///< Its status says whether a program uses it.
    AwakeForSound,      ///< Also a program that only listens keeps it awake.

    // What it tells, and how it is reset
    StateReport,         ///< Its report has more than the mode: privacy, clicks, rotation, its microphone.
    ConnectionReport,    ///< Its report says whether it is ready.
    FormatChangeReport,  ///< Its report says when another program has changed its format.
    UsageEvents,         ///< Writes usage events of its own.
    DiskOpenCount,
    ExtendedSettings,  ///< Has the settings that came with the second generation.
    ResetsItself,      ///< Goes back to its factory settings on one command, and restarts.

    // Help
    OwnGuide,     ///< Its beginner guide isn't that of the other cameras with a gimbal.
    ChineseHelp,  ///< Its page on the web is there in Chinese too.
};
Q_ENUM_NS(Capability)

}  // namespace CapabilityEnums
using CapabilityEnums::Capability;

class Capabilities {
public:
    /// A camera that hasn't told its model yet can do nothing.
    Capabilities() = default;
    Capabilities(const uvc::CameraModel& model, const QString& firmwareVersion);

    [[nodiscard]] bool has(Capability capability) const {
        return bits_[static_cast<std::size_t>(capability)];
    }

private:
    std::bitset<64> bits_;
};

}  // namespace Webcam
