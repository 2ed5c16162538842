/*
 * Plays the device's side of a USB cable over a TCP connection. The listener takes a host in and
 * tells it the port; from then on a link reads the host's messages one at a time. Each request is
 * queued under its endpoint until it is answered: those to endpoint 0 are also handed to the
 * caller for answer() or stall(), the others wait for send(). One mutex guards the queues and the
 * writing, so a request gets either its answer or its cancellation, and messages from different
 * threads don't mix.
 */
#include "platform/simulated/devices/usb_ip.h"

#include <algorithm>
#include <array>
#include <string>

#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/socket.h>

#include "platform/linux/system/poll_for.h"

namespace platform::simulated {
namespace {

/// Each message begins with twelve big-endian words.
using Head = std::array<std::uint32_t, 12>;
// Places of the words in a message's head. In a reply, the word at kVictim holds the status
// instead.
enum Word { kKind, kSequence, kDirection = 3, kEndpoint, kVictim, kLength, kPacketCount = 8, kSetup = 10 };
enum Kind : std::uint32_t { kSubmit = 1, kUnlink, kSubmitted, kUnlinked };
// Places within the four words that describe one isochronous packet.
enum PacketWord { kSentLength = 2, kPacketStatus, kPacketWords };

constexpr std::uint32_t kMostBytes = 1 << 16;
constexpr std::uint32_t kMostPackets = 1024;

// The status is the negated error as an unsigned word, so EPIPE, 32 on Linux, goes out as
// 0xFFFFFFE0.
Head reply(Kind kind, std::uint32_t sequence, int error, std::size_t length = 0, std::size_t packets = 0) {
    Head head{kind, sequence, 0, 0, 0, static_cast<std::uint32_t>(-error)};
    head[kLength] = static_cast<std::uint32_t>(length);
    head[kPacketCount] = static_cast<std::uint32_t>(packets);
    return head;
}

void appendWords(std::vector<std::uint8_t>& bytes, std::span<const std::uint32_t> words) {
    for (const std::uint32_t word : words) {
        for (const int shift : {24, 16, 8, 0})
            bytes.push_back(static_cast<std::uint8_t>(word >> shift));
    }
}

// The eight setup bytes lie in the last two words, which are in host order by now, so bytes are
// taken from the top down. Pairs have their low byte first, as USB has it: 0x80060001 gives type
// 0x80, request 6 and value 0x0100.
UsbIpLink::Control controlOf(const Head& head) {
    const auto byte = [&](int at) {
        return static_cast<std::uint8_t>(head[kSetup + at / 4] >> (24 - at % 4 * 8));
    };
    const auto pair = [&](int at) { return static_cast<std::uint16_t>(byte(at) | byte(at + 1) << 8); };
    return {.sequence = head[kSequence],
            .type = byte(0),
            .request = byte(1),
            .value = pair(2),
            .index = pair(4),
            .length = pair(6)};
}

}  // namespace

UsbIpListener::UsbIpListener() : socket_(::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0)) {
    // The port is left at 0, so the system picks a free one, and getsockname() then tells which.
    sockaddr_in address{.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
    auto* any = reinterpret_cast<sockaddr*>(&address);
    socklen_t size = sizeof address;
    if (::bind(socket_.get(), any, size) == 0 && ::listen(socket_.get(), SOMAXCONN) == 0 &&
        ::getsockname(socket_.get(), any, &size) == 0) {
        port_ = ntohs(address.sin_port);
    }
}

Descriptor UsbIpListener::plugIn(int usbPort) {
    // The listening socket doesn't block, so this returns at once when no host waits. The accepted
    // one does block, which read() relies on to get whole messages.
    Descriptor host(::accept4(socket_.get(), nullptr, nullptr, SOCK_CLOEXEC));
    if (!host) return host;
    const int yes = 1;
    ::setsockopt(host.get(), IPPROTO_TCP, TCP_NODELAY, &yes, sizeof yes);
    const std::string line = std::to_string(usbPort) + '\n';
    ::send(host.get(), line.data(), line.size(), MSG_NOSIGNAL);
    return host;
}

std::optional<UsbIpLink::Control> UsbIpLink::receive(std::chrono::milliseconds time) {
    pollfd arrival{.fd = socket_.get(), .events = POLLIN};
    Head head;
    // A timeout also gives nothing but leaves connected() true; only a failed read makes it false.
    if (pollFor({&arrival, 1}, time) <= 0 || !read(head.data(), sizeof head)) return std::nullopt;
    std::ranges::transform(head, head.begin(), ntohl);
    if (head[kKind] == kUnlink) {
        cancel(head[kSequence], head[kVictim]);
        // Cancelling is settled here, so the caller sees it as if no request had come.
        return std::nullopt;
    }
    const bool writes = head[kDirection] == 0;
    // As an unsigned word -1 is far above the limit, so it counts as no packets, and nothing more
    // is read for it.
    const bool isochronous = head[kPacketCount] <= kMostPackets;  // The others say 0 or -1.
    Control control = controlOf(head);
    control.data.resize(writes ? std::min(head[kLength], kMostBytes) : 0);
    Transfer transfer{.sequence = head[kSequence]};
    transfer.packets.resize(isochronous ? head[kPacketCount] * kPacketWords : 0);
    // All that belongs to the message must be read, even data for endpoints that don't use them,
    // or the next head would begin in the wrong place.
    if (!read(control.data.data(), control.data.size()) ||
        !read(transfer.packets.data(), transfer.packets.size() * sizeof(std::uint32_t))) {
        return std::nullopt;
    }
    std::ranges::transform(transfer.packets, transfer.packets.begin(), ntohl);

    const std::lock_guard lock(mutex_);
    // Requests to endpoint 0 are queued too, so that the host can cancel them before they are
    // answered.
    waiting_[static_cast<int>(head[kEndpoint])].push_back(std::move(transfer));
    return head[kEndpoint] == 0 ? std::optional(control) : std::nullopt;
}

void UsbIpLink::answer(const Control& control, std::span<const std::uint8_t> data) {
    data = data.first(std::min<std::size_t>(data.size(), control.length));
    const std::lock_guard lock(mutex_);
    forget(control.sequence);
    // The length covers both directions: what the device sends, or how much of the host's data it
    // took.
    write(reply(kSubmitted, control.sequence, 0, data.size() + control.data.size()), data);
}

void UsbIpLink::stall(const Control& control) {
    const std::lock_guard lock(mutex_);
    forget(control.sequence);
    write(reply(kSubmitted, control.sequence, EPIPE));
}

std::size_t UsbIpLink::wantedPackets(int endpoint) {
    const std::lock_guard lock(mutex_);
    const auto& transfers = waiting_[endpoint];
    return transfers.empty() ? 0 : transfers.front().packets.size() / kPacketWords;
}

bool UsbIpLink::send(int endpoint, std::span<const std::uint8_t> data) {
    const std::lock_guard lock(mutex_);
    auto& transfers = waiting_[endpoint];
    if (transfers.empty()) return false;
    std::vector<std::uint32_t>& packets = transfers.front().packets;
    const std::size_t count = packets.size() / kPacketWords;
    for (std::size_t at = 0; at < packets.size(); at += kPacketWords) {
        // With 3072 bytes and 8 packets each gets 384. Without packets the loop isn't entered, so
        // nothing is divided by 0.
        packets[at + kSentLength] = static_cast<std::uint32_t>(data.size() / count);
        packets[at + kPacketStatus] = 0;
    }
    write(reply(kSubmitted, transfers.front().sequence, 0, data.size(), count), data, packets);
    transfers.pop_front();
    return true;
}

void UsbIpLink::cancel(std::uint32_t sequence, std::uint32_t victim) {
    const std::lock_guard lock(mutex_);
    // ECONNRESET tells the host that no answer will come; 0 says that the request was no longer
    // waiting, as when its answer went out first.
    write(reply(kUnlinked, sequence, forget(victim) ? ECONNRESET : 0));
}

// The caller must hold the mutex. The search stops at the first endpoint where something was
// erased.
bool UsbIpLink::forget(std::uint32_t sequence) {
    return std::ranges::any_of(waiting_, [&](auto& endpoint) {
        return std::erase_if(endpoint.second, [&](const Transfer& one) { return one.sequence == sequence; }) >
               0;
    });
}

bool UsbIpLink::read(void* data, std::size_t size) {
    connected_ = size == 0 || ::recv(socket_.get(), data, size, MSG_WAITALL) == static_cast<ssize_t>(size);
    return connected_;
}

/// A host that has gone is noticed by the next read.
void UsbIpLink::write(std::span<const std::uint32_t> head, std::span<const std::uint8_t> data,
                      std::span<const std::uint32_t> packets) {
    // Put together first and sent with one call, so that head, data and packets stay in one piece.
    std::vector<std::uint8_t> message;
    appendWords(message, head);
    message.insert(message.end(), data.begin(), data.end());
    appendWords(message, packets);
    ::send(socket_.get(), message.data(), message.size(), MSG_NOSIGNAL);
}

}  // namespace platform::simulated
