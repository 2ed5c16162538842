#pragma once

#include <QElapsedTimer>
#include <array>
#include <atomic>

namespace Webcam {

class CameraPresets;
class CameraSettings;

/// Follows settings that change in the camera itself: by a button on it, a gesture, another program or one of
/// its own presets. The camera flags what changed, and exactly that is read again.
class ChangedSettings {
public:
    using Flags = std::array<bool, 31>;

    ChangedSettings(CameraSettings& settings, CameraPresets& presets);

    void take(const Flags& changed);
    /// The next report only repeats what the user does here. Any thread may call.
    void skipNext(bool skip) { skipNext_ = skip; }

private:
    void reloadPresets(QElapsedTimer& last);

    CameraSettings& settings_;
    CameraPresets& presets_;
    std::atomic<bool> skipNext_ = true;  // The first report is only how the camera began.
    QElapsedTimer sincePresetList_;
    QElapsedTimer sinceProjectFile_;
};

}  // namespace Webcam
