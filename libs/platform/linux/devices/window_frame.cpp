#include "platform/devices/window_frame.h"

// The desktops of Linux have no backdrops in common.
namespace platform::frame {

bool hasBackdrop(Backdrop) {
    return false;
}

bool setBackdrop(std::uintptr_t, Backdrop, bool) {
    return false;
}

void setBackdropDark(std::uintptr_t, bool) {}

}  // namespace platform::frame
