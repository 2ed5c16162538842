#pragma once

#include <QElapsedTimer>

#include "desktop/common/log.h"

namespace Webcam {

/// Logs how long each step of the start took.
class StepTimer {
public:
    StepTimer() { timer_.start(); }
    void log(const char* step) { LOG_I() << step << " cost: " << timer_.restart() << " ms"; }

private:
    QElapsedTimer timer_;
};

}  // namespace Webcam
