#include <algorithm>
#include <atomic>

#include <pthread.h>
#include <sys/prctl.h>
#include <ucontext.h>

#include "platform/linux/system/crash/dump_message.h"
#include "platform/linux/system/crash/faults.h"
#include "platform/linux/system/poll_for.h"
#include "platform/system/crash_link.h"

namespace platform::crash {
namespace {

/// Both last as long as the process, since it may also crash while it ends.
std::atomic<int> connection = -1;
DumpMessage message;

/// Threads take turns at the message. It is no mutex, because a handler of faults uses it. Signals wait
/// meanwhile: that handler would wait for ever for a turn which its own thread has.
class Turn {
public:
    Turn() {
        sigset_t all;
        sigfillset(&all);
        pthread_sigmask(SIG_SETMASK, &all, &blockedBefore_);
        while (taken.test_and_set())
            poll(nullptr, 0, 1);
    }
    ~Turn() {
        taken.clear();
        pthread_sigmask(SIG_SETMASK, &blockedBefore_, nullptr);
    }
    Turn(const Turn&) = delete;
    Turn& operator=(const Turn&) = delete;

private:
    static inline std::atomic_flag taken;
    sigset_t blockedBefore_;
};

void requestDump(const siginfo_t& fault, const ucontext_t& context) {
    const Turn turn;
    const bool fromTheProcessor = fault.si_code > 0;  // Other signals were sent, and have no address.
    message.thread = gettid();
    message.exceptionCode = static_cast<std::uint32_t>(fault.si_signo);
    message.exceptionDetail = static_cast<std::uint32_t>(fault.si_code);
    message.exceptionAddress = fromTheProcessor ? reinterpret_cast<std::uintptr_t>(fault.si_addr) : 0;
    std::ranges::copy(context.uc_mcontext.gregs, message.registers);
    message.threadPointer = pthread_self();
    if (send(connection, &message, sizeof message, MSG_NOSIGNAL | MSG_DONTWAIT) < 0) return;
    pollfd answered{connection, POLLIN, 0};
    char done = 0;
    if (pollFor({&answered, 1}, kPatience) > 0) recv(connection, &done, 1, MSG_DONTWAIT);
}

std::array<char, 256> cutToFit(const std::string& text) {
    std::array<char, 256> cut{};
    text.copy(cut.data(), cut.size() - 1);
    return cut;
}

}  // namespace

bool attach(const std::string& handlerName) {
    Descriptor socket = newSocket();
    const sockaddr_un address = addressOf(handlerName);
    if (connect(socket.get(), reinterpret_cast<const sockaddr*>(&address), sizeof address) != 0) return false;
    const std::optional<pid_t> handler = trustedPeer(socket);
    if (!handler) return false;
    prctl(PR_SET_PTRACER, *handler);  // Many systems let only a process's ancestors look at it.
    const Turn turn;
    const Descriptor former(connection.exchange(socket.release()));
    catchFaults(requestDump);
    return true;
}

void annotate(const Annotations& annotations) {
    for (const auto& [key, value] : annotations) {
        if (key.empty()) continue;
        const AnnotationEntry entry{cutToFit(key), cutToFit(value)};
        const Turn turn;
        const auto place = std::ranges::find_if(message.annotations, [&](const AnnotationEntry& present) {
            return present.key == entry.key || present.key.front() == '\0';
        });
        if (place != message.annotations.end()) *place = entry;
    }
}

void dumpWithoutCrash() {
    ucontext_t context{};
    getcontext(&context);
    siginfo_t noFault{};
    noFault.si_signo = kNoCrashCode;
    requestDump(noFault, context);
}

}  // namespace platform::crash
