#pragma once

#include <QElapsedTimer>
#include <utility>

namespace Webcam {

/// Measures how many frames come in a second.
class FrameRateMeter {
public:
    /// Counts one more frame, and returns how many came in the last whole second.
    int count() {
        constexpr qint64 kSecond = 1000;
        ++frames_;
        if (!second_.isValid() || second_.elapsed() > kSecond) {
            second_.start();
            rate_ = std::exchange(frames_, 0);
        }
        return rate_;
    }

private:
    QElapsedTimer second_;
    int frames_ = 0;
    int rate_ = 0;
};

}  // namespace Webcam
