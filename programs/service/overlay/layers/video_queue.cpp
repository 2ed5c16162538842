/*
 * Holds decoded pictures in order of time between the decoding thread and the drawing one, under
 * one lock.
 */
#include "service/overlay/layers/video_queue.h"

#include <iterator>

namespace korva::vcam {

namespace {
constexpr std::size_t kMostPictures = 16;
}

void VideoQueue::push(Time time, std::shared_ptr<const AVFrame> picture, std::stop_token stop) {
    std::unique_lock lock(lock_);
    // Waits while the queue is full. A stop request during that wait drops the picture; a second
    // one with the same time is ignored.
    if (room_.wait(lock, stop, [this] { return pictures_.size() < kMostPictures; }))
        pictures_.try_emplace(time, std::move(picture));
}

void VideoQueue::end() {
    std::lock_guard lock(lock_);
    ended_ = true;
}

bool VideoQueue::playedOut() const {
    std::lock_guard lock(lock_);
    // advanceTo leaves the shown picture in the queue, so one remaining means the last.
    return ended_ && pictures_.size() <= 1;
}

std::optional<VideoQueue::Time> VideoQueue::earliest() const {
    std::lock_guard lock(lock_);
    if (pictures_.empty()) return std::nullopt;
    return pictures_.begin()->first;
}

std::shared_ptr<const AVFrame> VideoQueue::advanceTo(Time time) {
    std::lock_guard lock(lock_);
    if (pictures_.empty()) return nullptr;
    const auto firstNotDue = pictures_.upper_bound(time);
    // With pictures at 0, 40 and 80, time 50 removes 0 and shows 40.
    if (firstNotDue != pictures_.begin()) pictures_.erase(pictures_.begin(), std::prev(firstNotDue));
    room_.notify_one();
    return pictures_.begin()->second;
}

void VideoQueue::clear() {
    std::lock_guard lock(lock_);
    pictures_.clear();
    ended_ = false;
}

}  // namespace korva::vcam
