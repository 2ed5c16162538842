#pragma once

#include <deque>
#include <memory>

#include "platform/system/clock.h"

struct AVFrame;

namespace korva::vcam {

/// Pictures that may show the room wait here until it is known that they don't. They go on in the pace in
/// which they came, however slowly the camera answers.
class DoubtfulPictures {
public:
    using Time = platform::clock::Duration;

    /// Takes the newest one in and gives the next one out; null while all are in doubt. Those that came until
    /// `known` aren't any more.
    std::shared_ptr<AVFrame> pass(std::shared_ptr<AVFrame> newest, Time came, Time known);

private:
    struct Picture {
        std::shared_ptr<AVFrame> frame;
        Time came;
    };
    std::deque<Picture> waiting_;
    Time known_{};  ///< At the last call.
};

}  // namespace korva::vcam
