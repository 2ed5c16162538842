#pragma once

#include <chrono>
#include <condition_variable>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <string>
#include <thread>

namespace platform::v4l2 {

/// Makes the requests to one camera, in turn. The driver waits long for a silent camera and can't be
/// interrupted; with this thread in between, the caller needn't wait as long.
class RequestThread {
public:
    /// It lives until the process ends, since joining it may take as long as a request.
    [[nodiscard]] static std::shared_ptr<RequestThread> of(const std::string& camera);
    RequestThread();

    /// False when the work hasn't ended in time. It may then still be running, but won't begin any more.
    [[nodiscard]] bool run(std::function<void()> work, std::chrono::milliseconds time);
    /// Doesn't wait.
    void post(std::function<void()> work);

private:
    struct Job {
        std::function<void()> work;
        bool done = false;
    };

    void serve(const std::stop_token& stop);

    std::mutex mutex_;
    std::condition_variable_any changed_;
    std::deque<std::shared_ptr<Job>> waiting_;
    std::jthread thread_;
};

}  // namespace platform::v4l2
