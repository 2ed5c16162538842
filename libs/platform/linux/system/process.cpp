#include "platform/system/process.h"

#include <signal.h>
#include <unistd.h>

namespace platform {
namespace {

/// A write to a pipe or socket that nobody reads fails, as on other systems, and doesn't end the program.
[[maybe_unused]] const auto brokenPipesOnlyFail = signal(SIGPIPE, SIG_IGN);

}  // namespace

std::uint32_t ownProcessId() {
    return static_cast<std::uint32_t>(getpid());
}

std::uint32_t ownThreadId() {
    thread_local const auto id = static_cast<std::uint32_t>(gettid());
    return id;
}

}  // namespace platform
