#pragma once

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

    bool SendHeartbeat() const;
    bool ClientClosed() const;
    /// Returns when the service has its first picture of this size, or has given up.
    bool requestResolution(const VirtualCameraMode& mode) const;

private:
    static bool SetCameraParam(CameraMessageRequest& request);
};

}  // namespace korva::vcam
