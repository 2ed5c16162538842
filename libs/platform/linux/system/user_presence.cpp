#include "platform/system/user_presence.h"

#include <algorithm>
#include <array>
#include <memory>
#include <string_view>
#include <vector>

#include <pwd.h>
#include <systemd/sd-login.h>
#include <unistd.h>

#include "platform/linux/system/stoppable_wait.h"

namespace platform {
namespace {

struct Free {
    void operator()(void* memory) const { std::free(memory); }
};
using Text = std::unique_ptr<char, Free>;

/// Empty when the session has none.
std::string factOf(const char* session, int (*ask)(const char*, char**)) {
    char* fact = nullptr;
    ask(session, &fact);
    const Text owner(fact);
    return fact ? fact : "";
}

/// A login that is closing doesn't count. It stays on record as long as one of its programs goes on.
bool isSignedInAtScreen() {
    return sd_uid_get_seats(::getuid(), /*require_active=*/0, nullptr) > 0;
}

bool isInFront() {
    return sd_uid_get_seats(::getuid(), /*require_active=*/1, nullptr) > 0;
}

struct OtherUser {
    ::uid_t id = 0;
    bool inFront = false;
};

/// One for each session at a screen. Those of login screens have accounts too, but are nobody's. For who is
/// at a screen himself, also one for each remote desktop: these leave the camera to him, but not to each
/// other.
std::vector<OtherUser> othersOnPc() {
    const bool countsRemote = isSignedInAtScreen();
    std::vector<OtherUser> others;
    char** list = nullptr;
    const int count = sd_get_sessions(&list);
    const std::unique_ptr<char*, Free> sessions(list);
    for (int k = 0; k < count; ++k) {
        const Text session(list[k]);
        const bool atScreen = !factOf(session.get(), sd_session_get_seat).empty();
        const std::string type = factOf(session.get(), sd_session_get_type);
        const bool counts = atScreen || (countsRemote && (type == "x11" || type == "wayland"));
        OtherUser user{.inFront = atScreen && sd_session_is_active(session.get()) > 0};
        if (counts && factOf(session.get(), sd_session_get_class) == "user" &&
            sd_session_get_uid(session.get(), &user.id) >= 0 && user.id != ::getuid())
            others.push_back(user);
    }
    return others;
}

/// The full name where there is one, as at the sign-in.
std::string nameOf(::uid_t user) {
    std::array<char, 4096> texts;
    passwd account{};
    passwd* found = nullptr;
    ::getpwuid_r(user, &account, texts.data(), texts.size(), &found);
    if (!found) return std::to_string(user);
    const std::string_view details = account.pw_gecos;
    const std::string_view fullName = details.substr(0, details.find(','));
    return std::string(fullName.empty() ? account.pw_name : fullName);
}

/// False when it was stopped.
bool waitUntil(bool (*holds)(), const std::stop_token& stop) {
    sd_login_monitor* monitor = nullptr;  // Stays so where nobody keeps a record of users.
    sd_login_monitor_new("uid", &monitor);
    const std::unique_ptr<sd_login_monitor, decltype(&sd_login_monitor_unref)> changes(
        monitor, sd_login_monitor_unref);
    const StoppableWait wait(stop);
    while (!holds()) {
        if (!wait.untilReadable(monitor ? sd_login_monitor_get_fd(monitor) : -1)) return false;
        sd_login_monitor_flush(monitor);
    }
    return !stop.stop_requested();
}

}  // namespace

bool userIsPresent() {
    return isInFront() || (!isSignedInAtScreen() && std::ranges::none_of(othersOnPc(), &OtherUser::inFront));
}

bool userSeesHisWindows() {
    return isInFront() || !isSignedInAtScreen();
}

bool waitUntilUserIsPresent(const std::stop_token& stop) {
    return waitUntil(userIsPresent, stop);
}

void waitUntilUserIsAway(const std::stop_token& stop) {
    const auto isAway = [] {
        return !userIsPresent() && std::ranges::any_of(othersOnPc(), &OtherUser::inFront);
    };
    std::ignore = waitUntil(isAway, stop);
}

void waitUntilUserSignsOut(const std::stop_token& stop) {
    std::ignore =
        waitUntil(isSignedInAtScreen, stop) && waitUntil([] { return !isSignedInAtScreen(); }, stop);
}

std::set<std::string> otherUsers() {
    std::set<std::string> names;
    for (const OtherUser& user : othersOnPc())
        names.insert(nameOf(user.id));
    return names;
}

}  // namespace platform
