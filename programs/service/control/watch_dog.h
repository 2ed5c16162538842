#pragma once

#include <condition_variable>
#include <functional>
#include <mutex>
#include <optional>
#include <string>
#include <thread>

#include "platform/system/clock.h"
#include "service/control/viewers.h"

namespace korva::vcam {

/// Hears the viewers' heartbeats. It ends the session when they fall silent, and gives it back the size that
/// the others want when the one who decided leaves.
class WatchDog {
public:
    struct Session {
        std::function<void()> exit;
        std::function<bool()> syncExit;  ///< Also waits for the end, and tells whether it came in time.
        std::function<void(const VideoResolution&)> resize;
    };
    WatchDog(Session session, const VideoResolution& first);

    /// Ends the watch for good.
    void Close();

    /// Starts watching: from now on a heartbeat is due. Does nothing while it watches.
    void EnsureRunning();

    /// Gives the clients their whole time anew, since they couldn't be heard.
    void Postpone();

    void RecordHeartbeat(const std::string& client);
    /// Returns the size that the caller has to give the session.
    VideoResolution want(const std::string& client, const VideoResolution& size);
    /// With the last client gone, returns when the session has ended.
    void ClientClosed(const std::string& client);
    bool HasClients();
    /// For the program that sets the effects, which asks again and again.
    bool HasClientsOutside(const std::string& program);
    /// Nothing while nobody knows that program.
    std::optional<bool> HasOthers();

private:
    void Run(std::stop_token stop);
    void followLeaving(std::unique_lock<std::mutex>& lock, const std::function<void()>& leave);

    const Session session_;

    std::mutex lock_;  ///< Guards the next group.
    std::condition_variable_any changed_;
    Viewers viewers_;
    platform::clock::Duration fedAt_{};
    bool watching_ = false;
    bool syncExiting_ = false;

    std::jthread thread_;
};

}  // namespace korva::vcam
