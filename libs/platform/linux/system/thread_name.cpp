/*
 * Cuts the name to 15 bytes, since Linux refuses a longer one instead of shortening it.
 */
#include "platform/system/thread_name.h"

#include <string>

#include <pthread.h>

namespace platform {

void nameThisThread(std::string_view name) {
    constexpr std::size_t kLongestName = 15;
    pthread_setname_np(pthread_self(), std::string(name.substr(0, kLongestName)).c_str());
}

}  // namespace platform
