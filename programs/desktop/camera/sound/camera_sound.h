#pragma once

#include <QString>

#include "desktop/camera/camera_part.h"

namespace Webcam {

/// How the camera's own microphone works on what it hears.
class CameraSound : public CameraPart {
    Q_OBJECT

public:
    /// All that this part knows of the camera.
    struct Values {
        bool denoise = false;
        int captureMode = 0;
        int directionMode = 0;
    };

    explicit CameraSound(const CameraLink& link) : CameraPart(link) {}

    [[nodiscard]] const Values& values() const { return values_; }
    /// Takes these values as the camera's without sending them, and tells those that differ.
    void adopt(const Values& values);
    void Init();

    bool denoise() const { return values_.denoise; }
    void setDenoise(bool on);

    /// 0 near, 1 far, 2 live broadcast.
    int captureMode() const { return values_.captureMode; }
    void setCaptureMode(int mode, Asker asker = Asker::User);
    /// A mode that the camera doesn't tell stays as it is, here and for the direction.
    void rereadCaptureMode();

    /// 0 standard, 1 wide, 2 focus, 3 music.
    int directionMode() const { return values_.directionMode; }
    void setDirectionMode(int mode, Asker asker = Asker::User);
    void UpdateAudioDirectionMode();

    /// Tells the camera whether the PC may set the microphone's volume, as the user's settings say.
    void UpdateAudioVolumeSetting();

    /// In 4K portrait at 30 frames a second the camera knows only one audio mode. Follows a change of the
    /// stream's format, as "2176x3840P30", and returns the translation keys of a tip, or nothing.
    QString GetResolutionText(const QString& format);

signals:
    void audioDenoiseChanged();
    void audioCaptureModeChanged();
    void audioDirectionModeChanged();
    /// A mode was set, and not by a preset.
    void captureModeChosen(int mode);
    void directionModeChosen(int mode);

private:
    Values values_;
    bool forcedBy4kPortrait_ = false;
};

}  // namespace Webcam
