#pragma once

#include <chrono>
#include <cstdint>
#include <deque>
#include <map>
#include <mutex>
#include <optional>
#include <span>
#include <vector>

#include "platform/linux/system/descriptor.h"

/// A device's end of USB/IP, by which Linux takes a connection for a USB cable.
namespace platform::simulated {

/// Where hosts come for their devices, on loopback.
class UsbIpListener {
public:
    UsbIpListener();

    /// 0 when it can't listen.
    [[nodiscard]] int port() const { return port_; }
    /// The next host, if one is waiting. It is told with a line of text at which port the device is plugged
    /// in.
    [[nodiscard]] Descriptor plugIn(int usbPort);

private:
    Descriptor socket_;
    int port_ = 0;
};

/// The connection to a host, which asks the device as it would over a cable.
class UsbIpLink {
public:
    /// A request to endpoint 0.
    struct Control {
        std::uint32_t sequence = 0;
        std::uint8_t type = 0;
        std::uint8_t request = 0;
        std::uint16_t value = 0;
        std::uint16_t index = 0;
        std::uint16_t length = 0;
        std::vector<std::uint8_t> data;  ///< What the host writes.
    };

    explicit UsbIpLink(Descriptor socket) : socket_(std::move(socket)) {}

    /// Takes one message of the host's, if it comes in time. Requests to other endpoints wait inside for
    /// send(). One thread calls this; all other calls are for any.
    [[nodiscard]] std::optional<Control> receive(std::chrono::milliseconds time);
    [[nodiscard]] bool connected() const { return connected_; }

    /// Cuts the data to the length that the request asks for.
    void answer(const Control& control, std::span<const std::uint8_t> data);
    void stall(const Control& control);

    /// How many packets the oldest waiting request to an isochronous endpoint wants; 0 without one.
    [[nodiscard]] std::size_t wantedPackets(int endpoint);
    /// Answers the oldest waiting request to an endpoint; its packets get equal shares. False when there is
    /// none.
    bool send(int endpoint, std::span<const std::uint8_t> data);

private:
    struct Transfer {
        std::uint32_t sequence = 0;
        std::vector<std::uint32_t> packets;  ///< Four words for each, of an isochronous endpoint.
    };

    bool read(void* data, std::size_t size);
    void write(std::span<const std::uint32_t> head, std::span<const std::uint8_t> data = {},
               std::span<const std::uint32_t> packets = {});
    void cancel(std::uint32_t sequence, std::uint32_t victim);
    /// False when that request has its answer already.
    bool forget(std::uint32_t sequence);

    const Descriptor socket_;
    bool connected_ = true;
    std::mutex mutex_;
    std::map<int, std::deque<Transfer>> waiting_;
};

}  // namespace platform::simulated
