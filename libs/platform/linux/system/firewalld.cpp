/*
 * Asks firewalld over D-Bus which zones are in use and whether a port is open, and has it open
 * ports. Each question goes through ask(), which runs the bus until the one answer is there. A
 * null answer means that the call failed or was stopped.
 */
#include "platform/linux/system/firewalld.h"

#include <chrono>

#include "platform/linux/system/network_interfaces.h"

namespace platform {
namespace {

constexpr BusInterface kPrograms{
    .program = "org.freedesktop.DBus", .object = "/org/freedesktop/DBus", .name = "org.freedesktop.DBus"};
constexpr BusInterface kZones{.program = "org.fedoraproject.FirewallD1",
                              .object = "/org/fedoraproject/FirewallD1",
                              .name = "org.fedoraproject.FirewallD1.zone"};
constexpr char kTcp[] = "tcp";

// sd-bus stores a "b" in an int, not in a bool. A missing or unreadable answer counts as false.
bool isTrue(sd_bus_message* answer) {
    int value = 0;
    return answer && sd_bus_message_read(answer, "b", &value) > 0 && value;
}

}  // namespace

template <class... Arguments>
Firewalld::Answer Firewalld::ask(const BusInterface& of, const char* method, const char* types,
                                 Arguments... arguments) {
    Answer answer;
    // A source of its own, so that the answer can end the run without stopping the caller's token.
    std::stop_source done;
    const std::stop_callback onStop(stop_, [&] { done.request_stop(); });
    const auto keep = [&](sd_bus_message* message) {
        // The bus only lends the message to the call-back. The reference taken here keeps it, and
        // Answer drops it.
        answer.reset(sd_bus_message_ref(message));
        done.request_stop();
    };
    machine_.call(of, method, keep, types, arguments...);
    machine_.run(done.get_token());
    return answer;
}

bool Firewalld::runs() {
    // Goes to the bus itself, so the question doesn't start firewalld.
    return isTrue(ask(kPrograms, "NameHasOwner", "s", kZones.program).get());
}

std::set<std::string> Firewalld::zones() {
    std::set<std::string> zones;
    for (const std::string& interface : interfacesToOthers()) {
        // Points into the answer once it is read, so the set copies it before the answer goes.
        const char* zone = "";
        const Answer answer = ask(kZones, "getZoneOfInterface", "s", interface.c_str());
        if (answer) sd_bus_message_read(answer.get(), "s", &zone);
        zones.insert(zone);
    }
    return zones;
}

bool Firewalld::isOpen(const std::string& zone, const std::string& port) {
    return isTrue(ask(kZones, "queryPort", "sss", zone.c_str(), port.c_str(), kTcp).get());
}

bool Firewalld::open(const std::string& zone, const std::string& port) {
    constexpr int kDay = std::chrono::seconds(std::chrono::days(1)).count();
    return ask(kZones, "addPort", "sssi", zone.c_str(), port.c_str(), kTcp, kDay) != nullptr;
}

}  // namespace platform
