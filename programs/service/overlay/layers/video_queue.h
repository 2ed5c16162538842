#pragma once

#include <chrono>
#include <condition_variable>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <stop_token>

struct AVFrame;

namespace korva::vcam {

/// The next few pictures of a video, by their times. One thread decodes into it, another shows from it.
class VideoQueue {
public:
    using Time = std::chrono::milliseconds;

    /// Waits for room, unless a stop is requested. A second picture of the same time is dropped.
    void push(Time time, std::shared_ptr<const AVFrame> picture, std::stop_token stop);
    /// No picture will follow.
    void end();
    /// Whether it has ended and nothing but its last picture is left.
    [[nodiscard]] bool playedOut() const;

    /// Nothing while it is empty.
    [[nodiscard]] std::optional<Time> earliest() const;
    /// The last picture that is due at this time, or else the earliest. It stays in the queue; those before
    /// it go. Null while it is empty.
    [[nodiscard]] std::shared_ptr<const AVFrame> advanceTo(Time time);

    void clear();

private:
    mutable std::mutex lock_;  ///< Guards the rest.
    std::condition_variable_any room_;
    std::map<Time, std::shared_ptr<const AVFrame>> pictures_;
    bool ended_ = false;
};

}  // namespace korva::vcam
