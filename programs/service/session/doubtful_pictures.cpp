#include "service/session/doubtful_pictures.h"

#include <utility>

namespace korva::vcam {

std::shared_ptr<AVFrame> DoubtfulPictures::pass(std::shared_ptr<AVFrame> newest, Time came, Time known) {
    constexpr std::size_t kMost = 8;
    if (waiting_.size() == kMost) waiting_.pop_back();
    waiting_.push_back({std::move(newest), came});
    if (known >= came) {
        waiting_.erase(waiting_.begin(), waiting_.end() - 1);
    } else if (known != known_) {
        // One that could have gone before this answer bridges the time to the next. More would only delay it.
        while (waiting_.size() > 1 && waiting_[1].came <= known_)
            waiting_.pop_front();
    }
    known_ = known;
    if (waiting_.front().came > known) return nullptr;
    auto next = std::move(waiting_.front().frame);
    waiting_.pop_front();
    return next;
}

}  // namespace korva::vcam
