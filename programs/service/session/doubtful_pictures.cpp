#include "service/session/doubtful_pictures.h"

#include <utility>

namespace korva::vcam {

std::optional<DoubtfulPictures::Picture> DoubtfulPictures::pass(Picture newest, Time known) {
    constexpr std::size_t kMost = 8;
    if (waiting_.size() == kMost) waiting_.pop_back();
    waiting_.push_back(std::move(newest));
    if (known >= waiting_.back().came) {
        waiting_.erase(waiting_.begin(), waiting_.end() - 1);
    } else if (known != known_) {
        // One that could have gone before this answer bridges the time to the next. More would only delay it.
        while (waiting_.size() > 1 && waiting_[1].came <= known_)
            waiting_.pop_front();
    }
    known_ = known;
    if (waiting_.front().came > known) return std::nullopt;
    Picture next = std::move(waiting_.front());
    waiting_.pop_front();
    return next;
}

}  // namespace korva::vcam
