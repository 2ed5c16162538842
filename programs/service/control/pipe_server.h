#pragma once

#include <condition_variable>
#include <cstddef>
#include <deque>
#include <memory>
#include <mutex>
#include <span>
#include <stop_token>
#include <thread>
#include <vector>

#include "platform/system/message_pipe.h"
#include "service/control/watch_dog.h"

class CameraMessageRequest;
class CameraMessageResponse;

namespace korva::vcam {

class CameraSession;

/// The control pipe: commands of the desktop program, heartbeats and resolutions of the video applications. A
/// few connections are served at a time, each for as long as its client likes; more have to wait.
class PipeServer {
public:
    explicit PipeServer(CameraSession& session);
    /// Ends all connections, also those of clients that keep silent.
    ~PipeServer();

    void CheckWatchDog() { watchDog_.EnsureRunning(); }
    bool HasLiveClients() { return watchDog_.HasClients(); }

private:
    using End = std::shared_ptr<platform::PipeServerEnd>;

    void EnterMainLoop();
    /// An end that the destructor cancels; null when there is none to be had, or it is too late for one.
    End CreateEnd();
    void WorkerLoop();
    void Serve(platform::PipeServerEnd& end);

    std::vector<std::byte> GetAnswerToRequest(std::span<const std::byte> message);
    /// False for a request that gets no reply.
    bool ProcessMessage(const CameraMessageRequest& request, CameraMessageResponse& response);
    /// Whether the session did what the control asks for.
    bool ProcessControl(const CameraMessageRequest& request);
    void FillStatus(CameraMessageResponse& response) const;

    CameraSession& session_;
    WatchDog watchDog_;

    std::stop_source stop_;
    std::mutex lock_;  ///< Guards the next group.
    std::condition_variable_any connected_;
    std::deque<End> waiting_;                                   ///< Clients that no worker serves yet.
    std::vector<std::weak_ptr<platform::PipeServerEnd>> ends_;  ///< All that may block a thread.

    std::vector<std::jthread> threads_;
};

}  // namespace korva::vcam
