#pragma once

#include <atomic>
#include <chrono>
#include <stop_token>

#include "vcam/virtual_camera_mode.h"

class CameraMessageRequest;

namespace korva::vcam {

/// The filter's requests to the service. Each is false when no reply came; what a reply says doesn't matter.
/// Any thread may call, and the service takes each thread for a client of its own.
class PipeClient {
public:
    PipeClient() = default;
    PipeClient(const PipeClient&) = delete;
    PipeClient& operator=(const PipeClient&) = delete;
    ~PipeClient();

    bool SendHeartbeat(const std::stop_token& stop = {});
    /// A service that has let the last request time out isn't waited for again: the application wants to
    /// end, and the missing heartbeats tell the same.
    bool ClientClosed();
    /// Returns when the service has its first picture of this size, or has given up.
    bool requestResolution(const VirtualCameraMode& mode);

private:
    bool SetCameraParam(CameraMessageRequest& request, std::chrono::seconds replyWait,
                        const std::stop_token& stop = {});

    std::atomic<bool> serviceHangs_ = false;
};

}  // namespace korva::vcam
