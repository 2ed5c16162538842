#include "platform/system/end_request.h"

#include <array>
#include <thread>

#include <semaphore.h>
#include <signal.h>

#include "platform/system/thread_name.h"

namespace platform {
namespace {

constexpr std::array kRequests = {SIGTERM, SIGINT, SIGHUP};

/// Posting a semaphore is one of the few things that a signal handler may do.
sem_t wakeUp;

class SignalWatch : public EndRequestWatch {
public:
    explicit SignalWatch(std::function<void()> onRequest) {
        sem_init(&wakeUp, 0, 0);
        thread_ = std::jthread([onRequest = std::move(onRequest)](const std::stop_token& stop) {
            nameThisThread("end request");
            while (sem_wait(&wakeUp) != 0) {
            }
            if (!stop.stop_requested()) onRequest();
        });
        struct sigaction action {};
        action.sa_handler = [](int) { sem_post(&wakeUp); };
        action.sa_flags = static_cast<int>(SA_RESTART | SA_RESETHAND);
        for (std::size_t i = 0; i < kRequests.size(); ++i) {
            sigaction(kRequests[i], nullptr, &before_[i]);
            // A starter such as nohup has asked that the process outlives this signal.
            if (before_[i].sa_handler != SIG_IGN) sigaction(kRequests[i], &action, nullptr);
        }
    }

    ~SignalWatch() override {
        for (std::size_t i = 0; i < kRequests.size(); ++i)
            sigaction(kRequests[i], &before_[i], nullptr);
        thread_.request_stop();
        sem_post(&wakeUp);
    }

private:
    std::array<struct sigaction, kRequests.size()> before_{};
    std::jthread thread_;
};

}  // namespace

std::unique_ptr<EndRequestWatch> EndRequestWatch::create(std::function<void()> onRequest) {
    return std::make_unique<SignalWatch>(std::move(onRequest));
}

}  // namespace platform
