#pragma once

#include <signal.h>

namespace platform {

/// Runs in a process that has failed: it must take neither memory nor a lock.
using FaultHandler = void (*)(const siginfo_t& fault, const ucontext_t& context);

/// From now on the first fault or uncaught exception is told to the handler, and then ends the process as it
/// would have without it.
void catchFaults(FaultHandler handler);

}  // namespace platform
