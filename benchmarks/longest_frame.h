#pragma once

#include <QEventLoop>
#include <QTimer>
#include <functional>
#include <utility>

#include "measuring.h"

inline void runFor(std::chrono::milliseconds time) {
    QEventLoop loop;
    QTimer::singleShot(time, &loop, &QEventLoop::quit);
    loop.exec();
}

/// The longest that the GUI thread works without a break, in seconds of processor time, from the action until
/// things have settled. It includes drawing the frame, here without a graphics card.
inline double longestFrame(const std::function<void()>& action,
                           std::chrono::milliseconds settling = std::chrono::milliseconds(200)) {
    double longest = 0;
    double last = processorTime(CLOCK_THREAD_CPUTIME_ID);
    QTimer beat;
    QObject::connect(&beat, &QTimer::timeout, [&] {
        const double now = processorTime(CLOCK_THREAD_CPUTIME_ID);
        longest = std::max(longest, now - std::exchange(last, now));
    });
    beat.start(std::chrono::milliseconds(1));
    action();
    runFor(settling);
    return longest;
}
