#pragma once

#include "desktop/camera/device/camera_switches.h"
#include "desktop/camera/picture/camera_looks.h"
#include "desktop/camera/picture/camera_picture.h"
#include "desktop/camera/sound/camera_sound.h"

namespace Webcam {

/// The settings that a reset changes, as plain values that can go from one thread to another.
struct KnownSettings {
    CameraPicture::Values picture;
    CameraLooks::Values looks;
    CameraSwitches::Values switches;
    CameraSound::Values sound;
    int zoom = 100;  ///< In per cent.
    int minZoom = 100;
    double roll = 0;
    float deskViewAngle = 0;
};

struct ResetOutcome {
    KnownSettings settings;  ///< What the camera has now.
    bool brokenOff = false;  ///< The camera fell silent, and the remaining settings weren't sent.
};

/// Puts back each setting of a camera that can't reset itself; one that fails is passed over. Most settings
/// that are at their default cost no command. It blocks for some thirty requests, so it isn't for the GUI
/// thread.
[[nodiscard]] ResetOutcome sendFactorySettings(const CameraLink& link, CameraMonitor& monitor,
                                               const KnownSettings& before);

}  // namespace Webcam
