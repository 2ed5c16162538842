#pragma once

namespace uvc {

/// Tells of the last request that this thread has made to a camera since this was made.
class LastRequest {
public:
    LastRequest() { inVain_ = false; }

    /// It was for something that the camera doesn't have, so that repeating it is no use.
    [[nodiscard]] bool wasInVain() const { return inVain_; }

    static void note(bool inVain) { inVain_ = inVain; }

private:
    static inline thread_local bool inVain_ = false;
};

}  // namespace uvc
