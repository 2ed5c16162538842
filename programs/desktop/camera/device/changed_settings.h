#pragma once

#include <QElapsedTimer>
#include <array>
#include <atomic>
#include <map>

#include "desktop/camera/camera_part.h"

namespace Webcam {

class CameraPicture;
class CameraPresets;
class CameraSound;
class CameraSwitches;

/// Follows settings that change in the camera itself: by a button on it, a gesture, another program or one of
/// its own presets. The camera flags what changed, and exactly that is read again.
class ChangedSettings : public CameraPart {
    Q_OBJECT

public:
    using Flags = std::array<bool, 31>;

    ChangedSettings(const CameraLink& link, CameraPicture& picture, CameraSwitches& switches,
                    CameraSound& sound, CameraPresets& presets);

    void take(const Flags& changed);
    /// The next report only repeats what the user does here. Any thread may call.
    void skipNext(bool skip) { skipNext_ = skip; }

signals:
    /// The camera has gone to this preset by itself; -1 when it uses none.
    void currentPresetChanged(int id);

private:
    bool reread(int group, const Flags& changed, const std::map<int, bool>& functions);
    bool reloadPresets(QElapsedTimer& last);
    bool markCurrentPreset();

    CameraPicture& picture_;
    CameraSwitches& switches_;
    CameraSound& sound_;
    CameraPresets& presets_;
    std::atomic<bool> skipNext_ = true;  // The first report is only how the camera began.
    QElapsedTimer sincePresetList_;
    QElapsedTimer sinceProjectFile_;
};

}  // namespace Webcam
