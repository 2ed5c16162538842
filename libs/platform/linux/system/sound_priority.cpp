/*
 * Linux applies the nice value to the one thread whose id it gets, not the process.
 */
#include "platform/system/sound_priority.h"

#include <sys/resource.h>
#include <unistd.h>

namespace platform {

void preferThisThreadForSound() {
    constexpr int kNicenessOfSoundServers = -11;
    ::setpriority(PRIO_PROCESS, static_cast<id_t>(::gettid()), kNicenessOfSoundServers);
}

}  // namespace platform
