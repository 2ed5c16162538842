#pragma once

namespace uvc {

/// While one of these lives, the thread that made it doesn't wait for a silent camera: after so many requests
/// in a row have timed out, its requests to that camera fail at once, until another thread gets an answer
/// again. Of several in one thread, the last one made says how many.
class Impatience {
public:
    explicit Impatience(int timeOuts = 1) {
        ++count_;
        limit_ = timeOuts;
    }
    ~Impatience() { --count_; }
    Impatience(const Impatience&) = delete;
    Impatience& operator=(const Impatience&) = delete;

    [[nodiscard]] static bool thisThreadGivesUpAfter(int timeOuts) {
        return count_ > 0 && timeOuts >= limit_;
    }

private:
    static inline thread_local int count_ = 0;
    static inline thread_local int limit_ = 0;
};

}  // namespace uvc
