#pragma once

#include <QSet>
#include <condition_variable>
#include <mutex>
#include <optional>
#include <thread>

#include "desktop/meeting/detection/iaudio_session_monitor.h"
#include "platform/devices/audio_sessions.h"

namespace Webcam {

/// Reads the sessions on a thread of its own: when the system tells of a change, and every two seconds. One
/// thread starts and stops it, and not from within the callback.
class AudioSessionMonitorImpl final : public IAudioSessionMonitor {
public:
    using OpenSessions = std::function<decltype(platform::AudioSessions::open)>;

    explicit AudioSessionMonitorImpl(OpenSessions open = platform::AudioSessions::open);
    ~AudioSessionMonitorImpl() override;

    bool Start() override;
    void Stop() override;
    void Pause() override;
    void Resume() override;
    void SetTargetProcesses(const std::vector<QString>& executables, const QString& deviceFilter) override;
    [[nodiscard]] Sessions GetSessions() const override;
    void SetSessionsChangedCallback(std::function<void(bool)> callback) override;

private:
    struct Orders {
        QSet<QString> targetProcesses;  ///< In lower case.
        QString deviceFilter;
        std::function<void(bool)> changedCallback;
    };

    void requestRefresh();
    /// Nothing when the thread is to end.
    [[nodiscard]] std::optional<Orders> awaitRefresh(const std::stop_token& stop);
    void refresh(const Orders& orders);

    const OpenSessions open_;

    mutable std::mutex mutex_;
    std::condition_variable_any woken_;
    Orders orders_;
    Sessions sessions_;
    bool paused_ = false;
    bool refreshDue_ = false;

    /// These two exist from `Start` to `Stop`.
    std::unique_ptr<platform::AudioSessions> system_;
    std::jthread worker_;
};

}  // namespace Webcam
