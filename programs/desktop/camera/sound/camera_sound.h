#pragma once

#include <QString>
#include <optional>

#include "desktop/camera/camera_part.h"
#include "desktop/camera/settings/camera_setting.h"

namespace Webcam {

class CameraSettings;

/// What the camera's own microphone has to do with the PC and with the stream's format.
class CameraSound : public CameraPart {
    Q_OBJECT

public:
    CameraSound(const CameraLink& link, CameraSettings& settings);

    /// Tells the camera whether the PC may set the microphone's volume, as the user's settings say. Any
    /// thread may call; false when the camera refuses.
    bool UpdateAudioVolumeSetting();

    /// In 4K portrait at 30 frames a second the camera knows only one audio mode. Follows a change of the
    /// stream's format, as "2176x3840P30", and returns the translation keys of a tip, or nothing.
    QString GetResolutionText(const QString& format);

private:
    /// Models differ in what their modes are about.
    [[nodiscard]] CameraSetting mode() const;
    [[nodiscard]] int modeOf4kPortrait() const;

    CameraSettings& settings_;
    std::optional<int> modeBefore4kPortrait_;
};

}  // namespace Webcam
