#pragma once

#ifdef __SANITIZE_ADDRESS__
#include <sanitizer/lsan_interface.h>
#endif

namespace platform {

/// While it lives, the leak sanitizer overlooks what this thread allocates. It is for starting a graphics
/// driver: Mesa's keep a few bytes in global variables, which are lost when the driver is unloaded.
class [[maybe_unused]] ForeignLeaks {
#ifdef __SANITIZE_ADDRESS__
    __lsan::ScopedDisabler disabler_;
#endif
};

}  // namespace platform
