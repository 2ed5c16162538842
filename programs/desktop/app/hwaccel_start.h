#pragma once

#include <thread>

namespace Webcam {

/// Which video hardware works: takes over what the last start found out, and finds out anew for the next one.
/// That takes up to minutes and goes on behind everybody's back.
class HwaccelStart {
public:
    HwaccelStart();
    ~HwaccelStart();

private:
    std::thread probe_;
};

}  // namespace Webcam
