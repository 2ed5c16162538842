#pragma once

#include <QString>

namespace Webcam {

class CameraKorva;

/// How the camera's own microphone works on what it hears.
class CameraSound {
public:
    explicit CameraSound(CameraKorva& camera) : camera_(camera) {}

    void Init();

    bool denoise() const { return denoise_; }
    void setDenoise(bool on);

    /// 0 near, 1 far, 2 live broadcast.
    int captureMode() const { return capture_mode_; }
    void setCaptureMode(int mode, bool apply_preset);
    void rereadCaptureMode();

    /// 0 standard, 1 wide, 2 focus, 3 music.
    int directionMode() const { return direction_mode_; }
    void setDirectionMode(int mode, bool apply_preset);
    void UpdateAudioDirectionMode();

    /// Tells the camera whether the PC may set the microphone's volume, as the user's settings say.
    void UpdateAudioVolumeSetting();

    /// In 4K portrait at 30 frames a second the camera knows only one audio mode. Follows a change of the
    /// stream's format, as "2176x3840P30", and returns the translation keys of a tip, or nothing.
    QString GetResolutionText(const QString& format);

private:
    CameraKorva& camera_;
    bool denoise_ = false;
    int capture_mode_ = 0;
    int direction_mode_ = 0;
    bool forced_by_4k_portrait_ = false;
};

}  // namespace Webcam
