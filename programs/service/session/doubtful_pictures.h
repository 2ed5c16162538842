#pragma once

#include <deque>
#include <memory>
#include <optional>

#include "platform/system/clock.h"

struct AVFrame;

namespace korva::vcam {

/// Pictures that may show the room wait here until it is known that they don't. They go on in the pace in
/// which they came, however slowly the camera answers.
class DoubtfulPictures {
public:
    using Time = platform::clock::Duration;
    struct Picture {
        std::shared_ptr<AVFrame> frame;
        Time came;
    };

    /// Takes the newest one in and gives the next one out; none while all are in doubt. Those that came until
    /// `known` aren't any more.
    std::optional<Picture> pass(Picture newest, Time known);

private:
    std::deque<Picture> waiting_;
    Time known_{};  ///< At the last call.
};

}  // namespace korva::vcam
