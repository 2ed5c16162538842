#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

namespace platform {

struct NetworkAdapter {
    /// The system's name, which tells the kind: "ethernet_0", "wireless_1", "other_2".
    std::string name;
    /// The name that the user knows. That of an adapter which leads only into this machine, to its containers
    /// or guests, holds the word "virtual".
    std::string description;
    bool loopback = false;
    bool up = true;
    /// The adapter is connected to a network.
    bool running = true;
    /// IPv4, dotted. On a real machine only the loop-back adapter has loop-back addresses.
    std::vector<std::string> addresses;
};

/// In the system's order; none when it doesn't tell. They are the real machine's, unless facts.json of the
/// simulated PC names "networkAdapters".
[[nodiscard]] std::vector<NetworkAdapter> networkAdapters();

/// Tells while it lives that the adapters or their addresses may have changed, on a thread of its own.
class NetworkWatch {
public:
    static std::unique_ptr<NetworkWatch> create(std::function<void()> onChange);
    virtual ~NetworkWatch() = default;
};

}  // namespace platform
