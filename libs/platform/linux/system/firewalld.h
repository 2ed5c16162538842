#pragma once

#include <set>
#include <stop_token>
#include <string>

#include "platform/linux/system/bus.h"

namespace platform {

/// The firewall service "firewalld". Each call waits for its answer, or for the stop.
class Firewalld {
public:
    explicit Firewalld(std::stop_token stop) : stop_(std::move(stop)) {}

    [[nodiscard]] bool runs();
    /// Those through which this PC's networks come in. The default one has no name.
    [[nodiscard]] std::set<std::string> zones();
    [[nodiscard]] bool isOpen(const std::string& zone, const std::string& port);
    /// For a day. False when the user refuses.
    [[nodiscard]] bool open(const std::string& zone, const std::string& port);

private:
    struct Release {
        void operator()(sd_bus_message* message) const { sd_bus_message_unref(message); }
    };
    using Answer = std::unique_ptr<sd_bus_message, Release>;

    /// Null when the call fails.
    template <class... Arguments>
    Answer ask(const BusInterface& of, const char* method, const char* types, Arguments... arguments);

    const std::stop_token stop_;
    Bus machine_{Bus::Reach::Machine};
};

}  // namespace platform
