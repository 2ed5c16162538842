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

/// By how many seconds the clock advances at most from one turn of the GUI thread to the next, from the
/// action until things have settled.
inline double longestStep(const std::function<double()>& clock, const std::function<void()>& action,
                          std::chrono::milliseconds settling) {
    double longest = 0;
    double last = clock();
    QTimer beat;
    QObject::connect(&beat, &QTimer::timeout, [&] {
        const double now = clock();
        longest = std::max(longest, now - std::exchange(last, now));
    });
    beat.start(std::chrono::milliseconds(1));
    action();
    runFor(settling);
    return longest;
}

/// The longest that the GUI thread works without a break, in seconds of processor time. It includes drawing
/// the frame, here without a graphics card.
inline double longestFrame(const std::function<void()>& action,
                           std::chrono::milliseconds settling = std::chrono::milliseconds(200)) {
    return longestStep([] { return processorTime(CLOCK_THREAD_CPUTIME_ID); }, action, settling);
}
