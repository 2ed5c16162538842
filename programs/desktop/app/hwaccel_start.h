#pragma once

#include <thread>

namespace Webcam {

/// Tells the encoders which video hardware worked at the last start, and probes it again for the next one.
/// The probe can take minutes, so it runs on a thread of its own.
class HwaccelStart {
public:
    HwaccelStart();

private:
    std::jthread probe_;
};

}  // namespace Webcam
