/*
 * Remembers when each client last beat and which size each process wants, and tells from that who
 * is watching and which size counts. Beats go by the client's shortened name, wishes by its
 * process, so several clients of a process share one wish. A wish counts only while its process
 * has a client, and goes when close or closeSilent takes the last one.
 */
#include "service/control/viewers.h"

#include <algorithm>
#include <utility>

#include "foundation/text.h"

namespace korva::vcam {

namespace {

using namespace std::chrono_literals;

// One millisecond more than the watch dog's own limit: after a last beat at 0 it ends the session
// at 2500, while that client still counts as heard. At 2501 it no longer does.
constexpr auto kSilentAfter = 2501ms;
constexpr std::size_t kMostClients = 256;

bool isHeard(Viewers::Time beat, Viewers::Time now) {
    return now - beat < kSilentAfter;
}

std::string nameOf(const std::string& client) {
    return text::oneLine(client, kLongestClientName);
}

}  // namespace

std::string processOf(const std::string& client) {
    const std::string name = nameOf(client);
    return name.substr(0, name.find('-'));
}

void Viewers::beat(const std::string& client, Time now) {
    // Asked before the beat is stored, or the process would already be there. Another thread of a
    // known process is no newcomer.
    if (!isThere(processOf(client))) cameAt_ = now;
    lastBeats_[nameOf(client)] = now;
    if (const auto size = std::exchange(first_, std::nullopt)) want(client, *size);
    if (lastBeats_.size() > kMostClients)
        close(std::ranges::min_element(lastBeats_, {}, [](const auto& beat) { return beat.second; })->first);
}

void Viewers::setProgram(const std::string& process) {
    cameAt_.reset();
    const std::string before = std::exchange(program_, process);
    if (before != process)
        std::erase_if(lastBeats_, [&](const auto& beat) { return processOf(beat.first) == before; });
}

VideoResolution Viewers::want(const std::string& client, const VideoResolution& size) {
    const std::string process = processOf(client);
    std::erase_if(wishes_, [&](const Wish& wish) { return wish.process == process; });
    if (wishes_.size() == kMostClients) wishes_.erase(wishes_.begin());
    const bool isProgram = process == program_;
    // size() searches from the back: after the program's 720p, A's 1080p and B's 480p, B's counts,
    // then A's once B has left, and the program's last.
    wishes_.insert(isProgram ? wishes_.begin() : wishes_.end(), {process, size});
    // The program takes what size() finds, and its own size only when no wish counts yet. Others
    // get theirs even before their first beat.
    return isProgram ? this->size().value_or(size) : size;
}

void Viewers::close(const std::string& client) {
    // Copied first: when beat() calls this, `client` is the map's own key, which the erase
    // destroys.
    const std::string process = processOf(client);
    if (lastBeats_.erase(nameOf(client)) == 0 || isThere(process)) return;
    std::erase_if(wishes_, [&](const Wish& wish) { return wish.process == process; });
}

void Viewers::closeSilent(Time now) {
    std::vector<std::string> silent;
    for (const auto& [client, beat] : lastBeats_)
        if (!isHeard(beat, now)) silent.push_back(client);
    std::ranges::for_each(silent, [this](const std::string& client) { close(client); });
}

std::optional<Viewers::Time> Viewers::nextSilence() const {
    const auto first = std::ranges::min_element(lastBeats_, {}, [](const auto& beat) { return beat.second; });
    return first == lastBeats_.end() ? std::nullopt : std::optional(first->second + kSilentAfter);
}

void Viewers::postpone(Time now) {
    for (auto& [client, beat] : lastBeats_)
        beat = now;
}

bool Viewers::any(Time now) const {
    return std::ranges::any_of(lastBeats_, [&](const auto& beat) { return isHeard(beat.second, now); });
}

std::optional<bool> Viewers::hasOthers(Time now) const {
    // A newcomer at 0 leaves the answer open until 2000 ms, unless setProgram is called before.
    constexpr auto kProgramAsks = 2s;
    if (cameAt_ && now - *cameAt_ < kProgramAsks) return std::nullopt;
    return std::ranges::any_of(lastBeats_, [&](const auto& beat) {
        return isHeard(beat.second, now) && processOf(beat.first) != program_;
    });
}

std::optional<VideoResolution> Viewers::size() const {
    const auto newest = std::find_if(wishes_.rbegin(), wishes_.rend(),
                                     [this](const Wish& wish) { return isThere(wish.process); });
    return newest == wishes_.rend() ? std::nullopt : std::optional(newest->size);
}

bool Viewers::isThere(const std::string& process) const {
    return std::ranges::any_of(lastBeats_,
                               [&](const auto& beat) { return processOf(beat.first) == process; });
}

}  // namespace korva::vcam
