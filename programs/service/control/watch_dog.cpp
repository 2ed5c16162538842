/*
 * One thread sleeps until EnsureRunning wakes it, then drops viewers that fall silent, and ends
 * the session when no beat at all has come for 2.5 seconds. After that it sleeps until the next
 * EnsureRunning. The other methods change the same state under one lock, which is open while the
 * session's callbacks run, so a slow one holds up no heartbeat.
 */
#include "service/control/watch_dog.h"

#include <algorithm>

#include "foundation/log.h"
#include "foundation/text.h"
#include "platform/system/thread_name.h"

namespace korva::vcam {

namespace {

using namespace std::chrono_literals;
namespace clock = platform::clock;

constexpr auto kHungryAfter = 2500ms;

}  // namespace

// The thread starts at once. It is the last member, so what it uses is ready before it and
// outlives it.
WatchDog::WatchDog(Session session, const VideoResolution& first)
    : session_(std::move(session)), viewers_(first), thread_([this](auto stop) { Run(stop); }) {}

// Assigning an empty thread asks the old one to stop and joins it, so a callback that runs on that
// thread mustn't call this.
void WatchDog::Close() {
    thread_ = {};
    LOG_I() << "Watch dog exited";
}

void WatchDog::EnsureRunning() {
    std::lock_guard lock(lock_);
    if (watching_) return;
    watching_ = true;
    fedAt_ = clock::now();
    changed_.notify_all();
}

void WatchDog::Run(std::stop_token stop) {
    platform::nameThisThread("watchdog");
    std::unique_lock lock(lock_);
    while (!stop.stop_requested()) {
        if (!changed_.wait(lock, stop, [this] { return watching_; })) continue;
        followLeaving(lock, [this] { viewers_.closeSilent(clock::now()); });
        // Read after followLeaving, which may have opened the lock and let a beat in. With A's
        // last beat at 0 and B's at 1000 this is 3500, but A's silence already wakes the thread at
        // 2501.
        const auto hungry = fedAt_ + kHungryAfter;
        const auto left = std::min(hungry, viewers_.nextSilence().value_or(hungry)) - clock::now();
        if (left > 0ms) {
            // A heartbeat moves the end; there's no need to wake up for each.
            changed_.wait_for(lock, stop, clock::onMachine(left), [] { return false; });
            continue;
        }
        if (clock::now() < hungry) continue;
        // Cleared before the lock opens: an EnsureRunning during the exit then starts a new watch
        // instead of being lost.
        watching_ = false;
        lock.unlock();
        LOG_I() << "Watch dog exit camera, dog hungry: 1";
        session_.exit();
        lock.lock();
    }
}

void WatchDog::followLeaving(std::unique_lock<std::mutex>& lock, const std::function<void()>& leave) {
    const auto before = viewers_.size();
    leave();
    const auto size = viewers_.size();
    if (!size || size == before) return;
    lock.unlock();
    session_.resize(*size);
    lock.lock();
}

void WatchDog::Postpone() {
    std::lock_guard lock(lock_);
    fedAt_ = clock::now();
    viewers_.postpone(fedAt_);
}

void WatchDog::RecordHeartbeat(const std::string& client) {
    std::lock_guard lock(lock_);
    fedAt_ = clock::now();
    viewers_.beat(client, fedAt_);
}

VideoResolution WatchDog::want(const std::string& client, const VideoResolution& size) {
    std::lock_guard lock(lock_);
    return viewers_.want(client, size);
}

void WatchDog::ClientClosed(const std::string& client) {
    LOG_I() << "Client: " << text::oneLine(client, kLongestClientName) << " was closed";
    {
        std::unique_lock lock(lock_);
        followLeaving(lock, [&] {
            viewers_.close(client);
            viewers_.closeSilent(clock::now());
        });
        // One closing at a time waits for the end of the session; another returns at once.
        if (viewers_.any(clock::now()) || syncExiting_) return;
        syncExiting_ = true;
    }
    if (session_.syncExit()) {
        LOG_I() << "Sync exit success!";
    } else {
        LOG_E() << "SyncExit failed!";
    }
    std::lock_guard lock(lock_);
    syncExiting_ = false;
}

bool WatchDog::HasClients() {
    std::lock_guard lock(lock_);
    return viewers_.any(clock::now());
}

bool WatchDog::HasClientsOutside(const std::string& program) {
    std::lock_guard lock(lock_);
    // Naming the program also settles who came last, so hasOthers has an answer here.
    viewers_.setProgram(program);
    return viewers_.hasOthers(clock::now()).value_or(true);
}

std::optional<bool> WatchDog::HasOthers() {
    std::lock_guard lock(lock_);
    return viewers_.hasOthers(clock::now());
}

}  // namespace korva::vcam
