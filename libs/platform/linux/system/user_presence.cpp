#include "platform/system/user_presence.h"

#include <memory>

#include <systemd/sd-login.h>
#include <unistd.h>

#include "platform/linux/system/stoppable_wait.h"

namespace platform {
namespace {

bool isPresent() {
    const auto countScreens = [](bool onlyActive) {
        return sd_uid_get_seats(::getuid(), static_cast<int>(onlyActive), nullptr);
    };
    return countScreens(false) <= 0 || countScreens(true) > 0;
}

/// False when it was stopped.
bool waitUntil(bool present, const std::stop_token& stop) {
    sd_login_monitor* monitor = nullptr;  // Stays so where nobody keeps a record of users.
    sd_login_monitor_new("uid", &monitor);
    const std::unique_ptr<sd_login_monitor, decltype(&sd_login_monitor_unref)> changes(
        monitor, sd_login_monitor_unref);
    const StoppableWait wait(stop);
    while (isPresent() != present) {
        if (!wait.untilReadable(monitor ? sd_login_monitor_get_fd(monitor) : -1)) return false;
        sd_login_monitor_flush(monitor);
    }
    return !stop.stop_requested();
}

}  // namespace

bool waitUntilUserIsPresent(const std::stop_token& stop) {
    return waitUntil(true, stop);
}

void waitUntilUserIsAway(const std::stop_token& stop) {
    std::ignore = waitUntil(false, stop);
}

}  // namespace platform
