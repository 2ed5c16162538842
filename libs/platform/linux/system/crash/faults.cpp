#include "platform/linux/system/crash/faults.h"

#include <array>
#include <atomic>

#include <unistd.h>

namespace platform {
namespace {

constexpr std::array kFaults = {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT, SIGTRAP, SIGSYS};

std::atomic<FaultHandler> faultHandler;
alignas(16) std::array<char, 65536> handlerStack;

void onFault(int fault, siginfo_t* facts, void* context) {
    static std::atomic_flag handling;
    while (handling.test_and_set())
        pause();  // Another thread has failed too, and ends the process.
    faultHandler.load()(*facts, *static_cast<const ucontext_t*>(context));
    signal(fault, SIG_DFL);
    raise(fault);  // Comes when this handler returns.
}

}  // namespace

void catchFaults(FaultHandler handler) {
    faultHandler = handler;
    const stack_t stack{handlerStack.data(), 0, handlerStack.size()};
    sigaltstack(&stack, nullptr);  // So that a full stack can be told as well, at least in this thread.
    struct sigaction action {};
    action.sa_sigaction = onFault;
    action.sa_flags = SA_SIGINFO | SA_ONSTACK;
    sigfillset(&action.sa_mask);  // A fault in the handler ends the process.
    for (const int fault : kFaults)
        sigaction(fault, &action, nullptr);
}

}  // namespace platform
