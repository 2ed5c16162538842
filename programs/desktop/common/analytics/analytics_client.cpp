/*
 * Carries events from any thread to the service by way of the disk. onEvent() only adds them to a
 * list under the mutex; the client's thread takes the list over, writes it to the outbox and posts
 * the outbox in batches, oldest first. A batch leaves the outbox once the service has taken it or
 * has refused it for good; otherwise it stays and the pause before the next try grows. One
 * condition variable serves both the thread and terminate().
 */
#include "desktop/common/analytics/analytics_client.h"

#include <algorithm>
#include <sstream>
#include <utility>

#include "desktop/common/analytics/event_outbox.h"
#include "platform/system/http.h"
#include "platform/system/thread_name.h"

namespace Webcam {
namespace {

using namespace std::chrono_literals;
using platform::clock::Duration;

/// Events are gathered this long, so that a dragged slider makes one request and the start is left alone.
constexpr Duration kGatheringTime = 2s;
constexpr Duration kFirstRetryPause = 15s;
constexpr Duration kLongestRetryPause = 15min;
constexpr auto kTimeToTerminate = 1s;
constexpr std::size_t kEventsInARequest = 100;

/// The service will never take this document, which must not hold up the events behind it.
bool isRefusedForGood(const platform::http::Reply& reply) {
    return reply.transportError == 0 && (reply.status == 400 || reply.status == 413);
}

}  // namespace

// thread_ is declared last, so run() finds the other members built, and destruction stops and
// joins it before they go.
AnalyticsClient::AnalyticsClient(Setup setup)
    : setup_(std::move(setup)),
      endpoint_(event_service::endpointAt(setup_.origin)),
      thread_([this](const std::stop_token& stop) { run(stop); }) {}

void AnalyticsClient::onEvent(std::string name, std::string json) {
    {
        const std::lock_guard lock(mutex_);
        arrivals_.push_back({.name = std::move(name), .params = std::move(json)});
    }
    // Both the thread and terminate() may be waiting, so waking just one could pick the wrong one.
    changed_.notify_all();
}

void AnalyticsClient::terminate() {
    std::unique_lock lock(mutex_);
    terminating_ = true;
    changed_.notify_all();
    changed_.wait_for(lock, kTimeToTerminate, [this] { return finished_; });
    // Assigning an empty thread requests a stop and joins. run() needs the mutex to finish, so
    // joining with it held would never return.
    lock.unlock();
    thread_ = {};
}

void AnalyticsClient::run(const std::stop_token& stop) {
    platform::nameThisThread("analytics");
    EventOutbox outbox(setup_.dbDir);
    nextUpload_ = platform::clock::now() + kGatheringTime;
    while (true) {
        const bool terminating = storeArrivals(outbox);
        const bool hasUpload = !endpoint_.empty() && !outbox.events().empty();
        // While terminating, the gathering time no longer counts: batches follow each other until
        // the outbox is empty, a request fails or terminate() stops waiting.
        const bool due = terminating ? retryPause_ == 0s : platform::clock::now() >= nextUpload_;
        if (stop.stop_requested() || (terminating && !(hasUpload && due))) break;
        if (hasUpload && due) {
            upload(outbox, stop);
        } else {
            waitForWork(stop, hasUpload);
        }
    }
    const std::lock_guard lock(mutex_);
    finished_ = true;
    changed_.notify_all();
}

/// Returns whether the client was told to terminate by then.
bool AnalyticsClient::storeArrivals(EventOutbox& outbox) {
    std::unique_lock lock(mutex_);
    const auto arrivals = std::exchange(arrivals_, {});
    // Read under the same lock as the list, so true means that the events from before terminate()
    // are in this batch or an earlier one.
    const bool terminating = terminating_;
    lock.unlock();
    // Must come before append(): the first event into an empty outbox starts the gathering time,
    // and later ones don't extend it.
    if (outbox.events().empty()) nextUpload_ = platform::clock::now() + kGatheringTime;
    outbox.append(arrivals);
    for (const event_service::Event& event : arrivals)
        log("event " + event.name + ": " + event.params);
    return terminating;
}

void AnalyticsClient::waitForWork(const std::stop_token& stop, bool hasUpload) {
    const auto hasNews = [this] { return terminating_ || !arrivals_.empty(); };
    std::unique_lock lock(mutex_);
    if (hasUpload) {
        // A new event ends the wait early and gets stored, but nextUpload_ stays, so it doesn't
        // shorten a retry pause.
        changed_.wait_for(lock, stop, platform::clock::onMachine(nextUpload_ - platform::clock::now()),
                          hasNews);
    } else {
        changed_.wait(lock, stop, hasNews);
    }
}

void AnalyticsClient::upload(EventOutbox& outbox, const std::stop_token& stop) {
    const std::size_t count = std::min(outbox.events().size(), kEventsInARequest);
    std::istringstream body(event_service::document(setup_.sender, outbox.events().first(count)));
    const platform::http::Reply reply =
        platform::http::send({.url = endpoint_,
                              .headers = {{"Content-Type", "application/json"}},
                              .extraCaFile = setup_.extraCaFile},
                             body, stop);
    log("upload of " + std::to_string(count) + " events: status " + std::to_string(reply.status) +
        ", transport error " + std::to_string(reply.transportError));
    if (reply.succeeded() || isRefusedForGood(reply)) {
        outbox.removeOldest(count);
        retryPause_ = 0s;
    } else {
        // From zero the lower bound gives 15 s, then come 30 s, 60 s and so on up to 480 s; the
        // next would be 960 s and is cut to 900 s.
        retryPause_ = std::clamp(retryPause_ * 2, kFirstRetryPause, kLongestRetryPause);
        nextUpload_ = platform::clock::now() + retryPause_;
    }
}

void AnalyticsClient::log(const std::string& message) const {
    if (setup_.logger) setup_.logger(message.c_str());
}

}  // namespace Webcam
