#include "platform/linux/system/pipe/connection.h"

#include <algorithm>
#include <cerrno>

#include <linux/sockios.h>
#include <sys/ioctl.h>
#include <sys/socket.h>

#include "platform/linux/system/poll_for.h"

namespace platform::pipe {

PipeResult waitFor(int socket, short events, const Cancellation& cancellation,
                   std::chrono::milliseconds time) {
    std::array<pollfd, 2> both{{{cancellation.descriptor(), POLLIN, 0}, {socket, events, 0}}};
    const int ready = pollFor(both, time);
    if (ready < 0) return failure(PipeStatus::Failed, errno);
    if (ready == 0) return failure(PipeStatus::TimedOut, ETIMEDOUT);
    if (both[0].revents) return failure(PipeStatus::Cancelled, ECANCELED);
    return {PipeStatus::Ok};
}

PipeResult Connection::read(std::span<std::byte> buffer, const Cancellation& cancellation,
                            std::chrono::milliseconds time) {
    while (!reading_) {
        const PipeResult received = receive();
        if (received) break;
        if (received.error != EAGAIN) return received;
        if (const PipeResult ready = waitFor(socket_.get(), POLLIN, cancellation, time); !ready) return ready;
    }
    const std::size_t size = std::min(buffer.size(), rest_.size());
    std::copy_n(rest_.begin(), size, buffer.begin());
    rest_ = rest_.subspan(size);
    reading_ = !rest_.empty();
    return {reading_ ? PipeStatus::MoreData : PipeStatus::Ok, size, reading_ ? EMSGSIZE : 0};
}

PipeResult Connection::write(std::span<const std::byte> message, const Cancellation& cancellation,
                             std::chrono::milliseconds time) {
    if (message.size() > kPipeMessageLimit) return failure(PipeStatus::TooLong, EMSGSIZE);
    std::byte mark{};
    std::array<iovec, 2> parts{{{&mark, 1}, {const_cast<std::byte*>(message.data()), message.size()}}};
    msghdr packet{};
    packet.msg_iov = parts.data();
    packet.msg_iovlen = parts.size();
    while (sendmsg(socket_.get(), &packet, MSG_NOSIGNAL | MSG_DONTWAIT) < 0) {
        if (errno == EPIPE || errno == ECONNRESET) return failure(PipeStatus::Closed, EPIPE);
        if (errno != EAGAIN && errno != EINTR) return failure(PipeStatus::Failed, errno);
        if (const PipeResult ready = waitFor(socket_.get(), POLLOUT, cancellation, time); !ready)
            return ready;
    }
    return {PipeStatus::Ok};
}

/// The system doesn't tell when the peer has read everything, so this looks each millisecond.
void Connection::flush(const Cancellation& cancellation, std::chrono::milliseconds time) const {
    constexpr std::chrono::milliseconds kLook{1};
    const auto end = std::chrono::steady_clock::now() + time;
    int unread = 0;
    while (ioctl(socket_.get(), SIOCOUTQ, &unread) == 0 && unread > 0) {
        if (time != kForEver && std::chrono::steady_clock::now() >= end) return;
        if (waitFor(socket_.get(), 0, cancellation, kLook).status != PipeStatus::TimedOut) return;
    }
}

/// Takes the next packet if there is one. EAGAIN: not yet.
PipeResult Connection::receive() {
    while (true) {
        const ssize_t size = recv(socket_.get(), packet_.data(), packet_.size(), MSG_DONTWAIT | MSG_TRUNC);
        if (size > static_cast<ssize_t>(packet_.size())) return failure(PipeStatus::TooLong, EMSGSIZE);
        if (size > 0) {
            rest_ = std::span(packet_).subspan(1, static_cast<std::size_t>(size) - 1);
            reading_ = true;
            return {PipeStatus::Ok};
        }
        if (size == 0) return failure(PipeStatus::Closed, EPIPE);
        // A peer that went without reading everything is told first; what it had sent comes after.
        if (errno != EINTR && errno != ECONNRESET) return failure(PipeStatus::Failed, errno);
    }
}

}  // namespace platform::pipe
