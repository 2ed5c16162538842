#include "service/control/watch_dog.h"

#include <algorithm>

#include "foundation/log.h"
#include "foundation/text.h"
#include "platform/system/thread_name.h"

namespace korva::vcam {

namespace {

using namespace std::chrono_literals;

constexpr auto kHungryAfter = 2500ms;
constexpr auto kClientStaleAfter = 2501ms;
constexpr std::size_t kLongestName = 64;
constexpr std::size_t kMostClients = 256;

}  // namespace

WatchDog::WatchDog(std::function<void()> exit, std::function<bool()> syncExit)
    : exit_(std::move(exit)), syncExit_(std::move(syncExit)), thread_([this](auto stop) { Run(stop); }) {}

void WatchDog::Close() {
    thread_ = {};
    LOG_I() << "Watch dog exited";
}

void WatchDog::EnsureRunning() {
    std::lock_guard lock(lock_);
    if (watching_) return;
    watching_ = true;
    fedAt_ = platform::clock::now();
    changed_.notify_all();
}

void WatchDog::Run(std::stop_token stop) {
    platform::nameThisThread("watchdog");
    std::unique_lock lock(lock_);
    while (!stop.stop_requested()) {
        if (!changed_.wait(lock, stop, [this] { return watching_; })) continue;
        const auto left = fedAt_ + kHungryAfter - platform::clock::now();
        if (left > 0ms) {
            // A heartbeat moves the end; there's no need to wake up for each.
            changed_.wait_for(lock, stop, platform::clock::onMachine(left), [] { return false; });
            continue;
        }
        watching_ = false;
        lock.unlock();
        LOG_I() << "Watch dog exit camera, dog hungry: 1";
        exit_();
        lock.lock();
    }
}

void WatchDog::Postpone() {
    std::lock_guard lock(lock_);
    fedAt_ = platform::clock::now();
}

void WatchDog::RecordHeartbeat(const std::string& client) {
    std::lock_guard lock(lock_);
    DropStaleClients();
    fedAt_ = platform::clock::now();
    lastBeats_[text::oneLine(client, kLongestName)] = fedAt_;
    if (lastBeats_.size() > kMostClients)
        lastBeats_.erase(
            std::ranges::min_element(lastBeats_, {}, [](const auto& beat) { return beat.second; }));
}

void WatchDog::ClientClosed(const std::string& client) {
    const std::string name = text::oneLine(client, kLongestName);
    LOG_I() << "Client: " << name << " was closed";
    {
        std::lock_guard lock(lock_);
        lastBeats_.erase(name);
        DropStaleClients();
        if (!lastBeats_.empty() || syncExiting_) return;
        syncExiting_ = true;
    }
    if (syncExit_()) {
        LOG_I() << "Sync exit success!";
    } else {
        LOG_E() << "SyncExit failed!";
    }
    std::lock_guard lock(lock_);
    syncExiting_ = false;
}

bool WatchDog::HasClients() {
    std::lock_guard lock(lock_);
    DropStaleClients();
    return !lastBeats_.empty();
}

bool WatchDog::HasClientsOutside(const std::string& process) {
    std::lock_guard lock(lock_);
    DropStaleClients();
    return std::ranges::any_of(lastBeats_,
                               [&](const auto& client) { return !client.first.starts_with(process + "-"); });
}

void WatchDog::DropStaleClients() {
    const auto now = platform::clock::now();
    std::erase_if(lastBeats_, [now](const auto& client) { return now - client.second >= kClientStaleAfter; });
}

}  // namespace korva::vcam
