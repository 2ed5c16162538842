#pragma once

#include <cstdint>
#include <mutex>
#include <optional>
#include <thread>

#include "platform/system/process.h"
#include "source_filter/pipe_client.h"

namespace korva::vcam {

/// Brings the service to deliver, and keeps it at that: a heartbeat each second, and a new service when the
/// old one is gone. One thread at a time calls it.
class ServiceZeruzezera : public PipeClient {
public:
    /// Asks a running service for this picture, or starts one with it. False: ask again. It is also true when
    /// no service could be started, since trying again wouldn't help.
    [[nodiscard]] bool ChangeResolution(const VirtualCameraMode& mode);
    /// Returns when the service has heard that this client is gone, or has turned out to hang.
    void StopHeartbeat();

private:
    /// Also while it is starting or ending.
    bool IsServiceRun();
    bool startService(const VirtualCameraMode& mode);
    bool WaitServiceStarted();

    void SetServiceCommand(const VirtualCameraMode& mode);
    bool StartWinService();

    void StartHeartbeat();
    void beat(const std::stop_token& stop);

    std::mutex commandLock_;
    platform::ProgramStart command_;
    std::optional<std::uint32_t> started_;  ///< The process of the service that was started last.
    std::jthread heartbeat_;
};

}  // namespace korva::vcam
