#pragma once

#include <array>
#include <chrono>
#include <optional>
#include <string>

#include <signal.h>
#include <sys/socket.h>
#include <sys/un.h>

#include "platform/linux/system/descriptor.h"

/// What both ends of the link to the crash handler agree on.
namespace platform::crash {

/// How long each end waits for the other.
inline constexpr std::chrono::seconds kPatience{30};

struct AnnotationEntry {
    std::array<char, 256> key;  ///< Empty in an entry that is free.
    std::array<char, 256> value;
};

/// The one message of a process that wants to be dumped. The handler answers with one byte when it is done.
struct DumpMessage {
    pid_t thread;
    std::uint32_t exceptionCode;
    std::uint32_t exceptionDetail;
    std::uint64_t exceptionAddress;
    gregset_t registers;
    std::uint64_t threadPointer;
    std::array<AnnotationEntry, 64> annotations;
};

[[nodiscard]] inline Descriptor newSocket() {
    return Descriptor(socket(AF_UNIX, SOCK_SEQPACKET | SOCK_CLOEXEC, 0));
}

/// An address that is no file, so that nothing stays behind when the handler is killed.
[[nodiscard]] inline sockaddr_un addressOf(const std::string& handlerName) {
    sockaddr_un address{.sun_family = AF_UNIX};
    handlerName.copy(address.sun_path + 1, sizeof address.sun_path - 1);
    return address;
}

/// The process at the other end; nothing when it is another user's.
[[nodiscard]] inline std::optional<pid_t> trustedPeer(const Descriptor& connection) {
    ucred peer{};
    socklen_t size = sizeof peer;
    if (getsockopt(connection.get(), SOL_SOCKET, SO_PEERCRED, &peer, &size) != 0 || peer.uid != geteuid())
        return std::nullopt;
    return peer.pid;
}

}  // namespace platform::crash
