#pragma once

#include <chrono>
#include <condition_variable>
#include <functional>
#include <map>
#include <mutex>
#include <string>
#include <thread>

#include "platform/system/clock.h"

namespace korva::vcam {

/// Knows which clients are alive by their heartbeats, and ends the session when they fall silent.
class WatchDog {
public:
    /// `exit` ends the session; `syncExit` also waits for its end and tells whether it came in time.
    WatchDog(std::function<void()> exit, std::function<bool()> syncExit);

    /// Ends the watch for good.
    void Close();

    /// Starts watching: from now on a heartbeat is due. Does nothing while it watches.
    void EnsureRunning();

    /// Gives the clients their whole time anew, since they couldn't be heard.
    void Postpone();

    /// A client's name comes from outside: only its beginning counts, and only so many clients are
    /// remembered.
    void RecordHeartbeat(const std::string& client);
    /// With the last client gone, returns when the session has ended.
    void ClientClosed(const std::string& client);
    bool HasClients();
    /// Clients are named "PROCESS-THREAD".
    bool HasClientsOutside(const std::string& process);

private:
    using Time = platform::clock::Duration;

    void Run(std::stop_token stop);
    void DropStaleClients();

    const std::function<void()> exit_;
    const std::function<bool()> syncExit_;

    std::mutex lock_;  ///< Guards the next group.
    std::condition_variable_any changed_;
    std::map<std::string, Time> lastBeats_;
    Time fedAt_{};
    bool watching_ = false;
    bool syncExiting_ = false;

    std::jthread thread_;
};

}  // namespace korva::vcam
