#pragma once

#include <QHash>
#include <QString>
#include <cstdint>
#include <functional>
#include <memory>
#include <vector>

namespace Webcam {

/// One process's use of one loudspeaker or microphone.
struct AudioSessionInfo {
    static inline const QString kRender = QStringLiteral("Render");
    static inline const QString kCapture = QStringLiteral("Capture");

    QString sessionId;
    QString deviceName;
    QString processPath;
    QString windowTitle;
    QString direction;  ///< `kRender` or `kCapture`.
    std::uint32_t pid = 0;
    bool active = false;

    // The log's dump of a session names these, but nothing measures them.
    bool inputActive = false;
    bool outputActive = false;
    QString currentInputDevice;
    QString currentOutputDevice;
    double cpuUsage = 0;
    std::int32_t tcpCount = 0;
    std::int32_t udpCount = 0;
};

/// By their `sessionId`.
using AudioSessions = QHash<QString, AudioSessionInfo>;

/// Knows which programs play or record sound. No call waits for the sound system, except `Start` and `Stop`.
class IAudioSessionMonitor {
public:
    /// The monitor of this PC. Destroying it stops it.
    [[nodiscard]] static std::unique_ptr<IAudioSessionMonitor> create();
    virtual ~IAudioSessionMonitor() = default;

    /// False when the sound system can't be reached; it may be tried again.
    [[nodiscard]] virtual bool Start() = 0;
    /// Empties the snapshot. The callback isn't running when it returns.
    virtual void Stop() = 0;
    /// While paused, the snapshot stays as it is.
    virtual void Pause() = 0;
    virtual void Resume() = 0;
    /// Only programs with these file names count, in any case, on devices whose name contains the filter.
    /// No names means all programs.
    virtual void SetTargetProcesses(const std::vector<QString>& names, const QString& deviceFilter) = 0;
    [[nodiscard]] virtual AudioSessions GetSessions() const = 0;
    /// It is called on the monitor's thread when a session has come, gone, begun or ceased to be active, and
    /// is told whether any is active now.
    virtual void SetSessionsChangedCallback(std::function<void(bool anyActive)> callback) = 0;
};

}  // namespace Webcam
