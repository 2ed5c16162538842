#pragma once

namespace uvc {

/// While one of these lives, the thread that made it doesn't wait for a silent camera: after a request has
/// timed out, its requests to that camera fail at once, until another thread gets an answer again.
class Impatience {
public:
    Impatience() { ++count_; }
    ~Impatience() { --count_; }
    Impatience(const Impatience&) = delete;
    Impatience& operator=(const Impatience&) = delete;

    [[nodiscard]] static bool ofThisThread() { return count_ > 0; }

private:
    static inline thread_local int count_ = 0;
};

}  // namespace uvc
