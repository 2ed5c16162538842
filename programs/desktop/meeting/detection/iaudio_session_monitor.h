#pragma once

#include <QHash>
#include <QString>
#include <cstdint>
#include <functional>
#include <vector>

namespace Webcam {

/// One process's use of one loudspeaker or microphone.
struct AudioSessionInfo {
    static constexpr const char* kRender = "Render";
    static constexpr const char* kCapture = "Capture";

    QString sessionId;  ///< The system's identifier, followed by the process id.
    QString deviceName;
    QString processPath;
    QString windowTitle;
    QString direction;  ///< kRender or kCapture.
    std::uint32_t pid = 0;
    bool active = false;
};

/// Keeps the list of the audio sessions that chosen processes hold.
class IAudioSessionMonitor {
public:
    /// By their sessionId.
    using Sessions = QHash<QString, AudioSessionInfo>;

    /// The callback is not called after it.
    virtual ~IAudioSessionMonitor() = default;

    virtual bool Start() = 0;
    virtual void Stop() = 0;
    /// While paused, the list stays as it is.
    virtual void Pause() = 0;
    virtual void Resume() = 0;
    /// The names of executables in any case, and a part of the devices' names; empty stands for all.
    virtual void SetTargetProcesses(const std::vector<QString>& executables, const QString& deviceFilter) = 0;
    [[nodiscard]] virtual Sessions GetSessions() const = 0;
    /// It is called on the monitor's thread when a session has come, gone, started or stopped, with whether
    /// any is active.
    virtual void SetSessionsChangedCallback(std::function<void(bool)> callback) = 0;
};

}  // namespace Webcam
