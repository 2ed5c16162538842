#include "foundation/log_repeats.h"

#include <utility>

namespace qelog {
namespace {

thread_local RepeatFilter* filterOfThread = nullptr;

std::string withoutDigits(std::string_view line) {
    std::string text(line);
    std::erase_if(text, [](char letter) { return (letter >= '0' && letter <= '9') || letter == '.'; });
    return text;
}

}  // namespace

bool RareLine::takeTurn() {
    const auto now = platform::clock::now();
    auto turn = nextTurn_.load();
    return now >= turn && nextTurn_.compare_exchange_strong(turn, now + kRepeatPause);
}

RepeatFilter::Round::Round(RepeatFilter& filter) {
    filter.roundBefore_ = std::exchange(filter.thisRound_, {});
    filterOfThread = &filter;
}

RepeatFilter::Round::~Round() {
    filterOfThread = nullptr;
}

bool RepeatFilter::admits(std::string_view line) {
    if (!filterOfThread) return true;
    const auto now = platform::clock::now();
    std::string text = withoutDigits(line);
    const auto before = filterOfThread->roundBefore_.find(text);
    const bool heldBack = before != filterOfThread->roundBefore_.end() && now - before->second < kRepeatPause;
    filterOfThread->thisRound_[std::move(text)] = heldBack ? before->second : now;
    return !heldBack;
}

}  // namespace qelog
