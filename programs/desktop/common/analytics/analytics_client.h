#pragma once

#include <condition_variable>
#include <filesystem>
#include <mutex>
#include <thread>
#include <vector>

#include "foundation/event_service.h"
#include "platform/system/clock.h"

namespace Webcam {

class EventOutbox;

/// Takes events to the analytics service, on a thread of its own. They wait on disk until the service has
/// them, also from one run to the next. Destruction breaks off a request at once.
class AnalyticsClient {
public:
    struct Setup {
        std::filesystem::path dbDir;
        std::string origin;  ///< Of the service. Without one, events only wait.
        std::filesystem::path extraCaFile;
        event_service::Sender sender;
        /// Hears of every event and request, on the client's thread; may be null.
        void (*logger)(const char* message) = nullptr;
    };
    explicit AnalyticsClient(Setup setup);

    /// Returns at once. Any thread.
    void onEvent(std::string name, std::string json);
    /// Stores what is left, and gives a service that answered the last time a second to take it.
    void terminate();

private:
    void run(const std::stop_token& stop);
    bool storeArrivals(EventOutbox& outbox);
    void waitForWork(const std::stop_token& stop, bool hasUpload);
    void upload(EventOutbox& outbox, const std::stop_token& stop);
    void log(const std::string& message) const;

    const Setup setup_;
    const std::string endpoint_;

    // Only the client's thread uses these.
    platform::clock::Duration nextUpload_{};
    platform::clock::Duration retryPause_{};  ///< Zero unless the last request failed.

    std::mutex mutex_;  ///< Guards what follows.
    std::condition_variable_any changed_;
    std::vector<event_service::Event> arrivals_;
    bool terminating_ = false;
    bool finished_ = false;

    std::jthread thread_;
};

}  // namespace Webcam
