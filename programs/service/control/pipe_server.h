#pragma once

#include <atomic>
#include <cstddef>
#include <memory>
#include <span>
#include <string>
#include <thread>
#include <vector>

#include "platform/system/message_pipe.h"
#include "service/control/watch_dog.h"

class CameraMessageRequest;
class CameraMessageResponse;

namespace qelog {
class LogAllowance;
}

namespace korva::vcam {

class CameraSession;

/// The control pipe: commands of the desktop program, heartbeats and resolutions of the video applications. A
/// few connections are served at a time, and others find the pipe busy. A client may keep its connection, but
/// a silent one only as long as another end is free.
class PipeServer {
public:
    explicit PipeServer(CameraSession& session);
    /// Ends all connections, also those of clients that keep silent.
    ~PipeServer();

    void CheckWatchDog() { watchDog_.EnsureRunning(); }
    bool HasLiveClients() { return watchDog_.HasClients(); }
    bool HasClientsOutside(const std::string& process) { return watchDog_.HasClientsOutside(process); }

private:
    void WorkerLoop(platform::PipeServerEnd& end, std::stop_token stop);
    void Serve(platform::PipeServerEnd& end, qelog::LogAllowance& log);
    platform::PipeResult readRequest(platform::PipeServerEnd& end, std::span<std::byte> buffer);

    std::vector<std::byte> GetAnswerToRequest(std::span<const std::byte> message, qelog::LogAllowance& log);
    /// False for a request that gets no reply.
    bool ProcessMessage(const CameraMessageRequest& request, CameraMessageResponse& response);
    /// Whether the session did what the control asks for.
    bool ProcessControl(const CameraMessageRequest& request);
    bool changeResolution(const std::string& client, const VideoResolution& resolution);

    CameraSession& session_;
    WatchDog watchDog_;
    std::atomic<int> freeEnds_ = 0;

    std::vector<std::unique_ptr<platform::PipeServerEnd>> ends_;  ///< One a worker.
    std::vector<std::jthread> workers_;
};

}  // namespace korva::vcam
