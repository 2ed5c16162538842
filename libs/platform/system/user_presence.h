#pragma once

#include <set>
#include <stop_token>
#include <string>

namespace platform {

/// Of several users who are signed in at a screen ("Switch user"), one is in front of it. Who has no screen
/// of this PC, as over the network, is present while no other one is in front.
[[nodiscard]] bool userIsPresent();
/// Who has no screen of this PC always sees them.
[[nodiscard]] bool userSeesHisWindows();
/// False when it was stopped.
[[nodiscard]] bool waitUntilUserIsPresent(const std::stop_token& stop);
/// Until another user is in front. A login screen, which some PCs also show while they are locked, or an
/// empty text console is nobody.
void waitUntilUserIsAway(const std::stop_token& stop);
/// Until the user has signed out of his last screen, though programs of his may go on. If he isn't signed in
/// at one, that is waited for first.
void waitUntilUserSignsOut(const std::stop_token& stop);

/// The others who are signed in at a screen of this PC, by the names that the system shows. Who is at a
/// screen himself also gets those on remote desktops.
[[nodiscard]] std::set<std::string> otherUsers();

}  // namespace platform
