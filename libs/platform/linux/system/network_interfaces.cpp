#include "platform/linux/system/network_interfaces.h"

#include <filesystem>
#include <fstream>
#include <map>
#include <memory>
#include <sstream>

#include <arpa/inet.h>
#include <ifaddrs.h>
#include <net/if.h>
#include <net/if_arp.h>

namespace platform {
namespace {

std::filesystem::path factsOf(const std::string& interface) {
    return "/sys/class/net/" + interface;
}

bool has(const std::string& interface, const char* fact) {
    std::error_code missing;
    return std::filesystem::exists(factsOf(interface) / fact, missing);
}

std::string kindOf(const std::string& interface) {
    if (has(interface, "wireless") || has(interface, "phy80211")) return "wireless";
    int type = ARPHRD_ETHER;  // A sandbox may hide the kernel's facts.
    if (std::ifstream file{factsOf(interface) / "type"}) file >> type;
    return type == ARPHRD_ETHER ? "ethernet" : "other";
}

bool hasDefaultRoute(const std::string& interface) {
    std::ifstream routes("/proc/net/route");
    for (std::string line; std::getline(routes, line);) {
        std::string name, destination;
        std::istringstream(line) >> name >> destination;
        if (name == interface && destination == "00000000") return true;
    }
    return false;
}

/// A bond, or a container's own interface, has no hardware either, but it is the way to other machines.
bool leadsOut(const std::string& interface) {
    return has(interface, "device") || hasDefaultRoute(interface);
}

NetworkAdapter adapterOf(const std::string& interface, unsigned flags, std::size_t number) {
    const bool loopback = (flags & IFF_LOOPBACK) != 0;
    return {.name = (loopback ? "loopback" : kindOf(interface)) + '_' + std::to_string(number),
            .description = leadsOut(interface) ? interface : interface + " (virtual)",
            .loopback = loopback,
            .up = (flags & IFF_UP) != 0,
            .running = (flags & IFF_RUNNING) != 0};
}

}  // namespace

std::vector<std::string> interfacesToOthers() {
    std::vector<std::string> names;
    std::error_code hidden;
    for (const auto& interface : std::filesystem::directory_iterator("/sys/class/net", hidden))
        if (leadsOut(interface.path().filename())) names.push_back(interface.path().filename());
    return names;
}

std::vector<NetworkAdapter> networkInterfaces() {
    ifaddrs* first = nullptr;
    if (getifaddrs(&first) != 0) return {};
    const std::unique_ptr<ifaddrs, void (*)(ifaddrs*)> list(first, freeifaddrs);

    std::vector<NetworkAdapter> adapters;
    std::map<std::string, std::size_t> places;
    for (const ifaddrs* entry = first; entry; entry = entry->ifa_next) {
        if (!entry->ifa_addr || entry->ifa_addr->sa_family != AF_INET) continue;
        const std::string label = entry->ifa_name;  // That of a second address may be "eth0:1".
        const auto [place, isNew] = places.emplace(label.substr(0, label.find(':')), adapters.size());
        if (isNew) adapters.push_back(adapterOf(place->first, entry->ifa_flags, place->second));

        char text[INET_ADDRSTRLEN] = {};
        inet_ntop(AF_INET, &reinterpret_cast<const sockaddr_in*>(entry->ifa_addr)->sin_addr, text,
                  sizeof text);
        NetworkAdapter& adapter = adapters[place->second];
        if (adapter.loopback || !std::string_view(text).starts_with("127."))
            adapter.addresses.emplace_back(text);
    }
    return adapters;
}

}  // namespace platform
