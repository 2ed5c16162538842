#pragma once

#include <array>
#include <chrono>
#include <cstddef>
#include <span>

#include <sys/eventfd.h>

#include "platform/linux/system/descriptor.h"
#include "platform/system/message_pipe.h"

/// What the server and the client of a message pipe have in common once they are connected.
namespace platform::pipe {

/// Ends the waits of other threads, from now on.
class Cancellation {
public:
    void request() const { eventfd_write(event_.get(), 1); }
    [[nodiscard]] int descriptor() const { return event_.get(); }

private:
    Descriptor event_{eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK)};
};

inline PipeResult failure(PipeStatus status, int error) {
    return {status, 0, error};
}

/// Waits until the socket is ready for the events.
PipeResult waitFor(int socket, short events, const Cancellation& cancellation,
                   std::chrono::milliseconds time);

/// One side of a connection. Each packet begins with a byte of its own, which tells an empty message from the
/// end.
class Connection {
public:
    explicit Connection(Descriptor socket) : socket_(std::move(socket)) {}
    Connection(const Connection&) = delete;
    Connection& operator=(const Connection&) = delete;

    [[nodiscard]] int socket() const { return socket_.get(); }

    PipeResult read(std::span<std::byte> buffer, const Cancellation& cancellation,
                    std::chrono::milliseconds time);
    PipeResult write(std::span<const std::byte> message, const Cancellation& cancellation,
                     std::chrono::milliseconds time);
    /// Returns when the peer has read everything.
    void flush(const Cancellation& cancellation, std::chrono::milliseconds time) const;

private:
    PipeResult receive();

    Descriptor socket_;
    std::array<std::byte, kPipeMessageLimit + 1> packet_;
    std::span<std::byte> rest_;  ///< What the reader hasn't had yet of the last packet.
    bool reading_ = false;
};

}  // namespace platform::pipe
