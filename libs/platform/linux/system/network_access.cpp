#include "platform/system/network_access.h"

#include "platform/linux/system/firewalld.h"
#include "platform/linux/system/ufw.h"
#include "platform/simulated/system/facts.h"
#include "platform/system/simulated_pc.h"

namespace platform {
namespace {

using Ports = std::vector<std::uint16_t>;

NetworkAccess throughUfw(const Ports& ports) {
    std::string list;
    for (const std::uint16_t port : ports)
        list += (list.empty() ? "" : ",") + std::to_string(port);
    return {NetworkAccess::ByHand, "sudo ufw allow " + list + "/tcp"};
}

/// Also tries to open what is closed, when `opens`.
NetworkAccess throughFirewalld(Firewalld& firewall, const Ports& ports, bool opens) {
    std::string command;
    for (const std::string& zone : firewall.zones()) {
        std::string closed;
        for (const std::uint16_t number : ports) {
            const std::string port = std::to_string(number);
            if (!firewall.isOpen(zone, port) && !(opens && firewall.open(zone, port)))
                closed += " --add-port=" + port + "/tcp";
        }
        if (closed.empty()) continue;
        command += (command.empty() ? "sudo firewall-cmd" : "; sudo firewall-cmd") +
                   (zone.empty() ? "" : " --zone=" + zone) + closed;
    }
    if (command.empty()) return {};
    return {opens ? NetworkAccess::ByHand : NetworkAccess::Closed, command};
}

NetworkAccess askFirewall(const Ports& ports, const std::stop_token& stop, bool opens) {
    Firewalld firewall(stop);
    if (firewall.runs()) return throughFirewalld(firewall, ports, opens);
    return ufwRuns() ? throughUfw(ports) : NetworkAccess();
}

/// See simulated_pc.h.
NetworkAccess askSimulatedFirewall() {
    const auto firewall = simulatedFact<std::string>("firewall");
    if (firewall.empty()) return {};
    return {firewall == "by hand" ? NetworkAccess::ByHand : NetworkAccess::Closed, "sudo open-the-ports"};
}

NetworkAccess openSimulatedFirewall() {
    NetworkAccess access = askSimulatedFirewall();
    if (access.state == NetworkAccess::Open) return access;
    access.state = NetworkAccess::ByHand;
    if (simulatedFact("firewall") != "closed") return access;
    const std::filesystem::path file = simulatedPc() / "facts.json";
    Json facts = readJson(file).value();
    facts.erase("firewall");
    return writeJson(file, facts) ? NetworkAccess() : access;
}

}  // namespace

NetworkAccess networkAccess(const Ports& ports, const std::stop_token& stop) {
    return simulatedPcIsNamed() ? askSimulatedFirewall() : askFirewall(ports, stop, false);
}

NetworkAccess letIn(const Ports& ports, const std::stop_token& stop) {
    return simulatedPcIsNamed() ? openSimulatedFirewall() : askFirewall(ports, stop, true);
}

}  // namespace platform
