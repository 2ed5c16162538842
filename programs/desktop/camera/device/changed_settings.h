#pragma once

#include <QElapsedTimer>
#include <array>
#include <atomic>
#include <map>

namespace Webcam {

class CameraKorva;

/// Follows settings that change in the camera itself: by a button on it, a gesture, another program or one of
/// its own presets. The camera flags what changed, and exactly that is read again.
class ChangedSettings {
public:
    using Flags = std::array<bool, 31>;

    explicit ChangedSettings(CameraKorva& camera);

    void take(const Flags& changed);
    /// The next report only repeats what the user does here. Any thread may call.
    void skipNext(bool skip) { skip_next_ = skip; }

private:
    bool reread(int group, const Flags& changed, const std::map<int, bool>& functions);
    bool reloadPresets(QElapsedTimer& last);
    bool markCurrentPreset();

    CameraKorva& camera_;
    std::atomic<bool> skip_next_ = true;  // The first report is only how the camera began.
    QElapsedTimer since_preset_list_;
    QElapsedTimer since_project_file_;
};

}  // namespace Webcam
