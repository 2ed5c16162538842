/*
 * Gives the adapters that the networkAdapters fact lists, or the real machine's interfaces when it
 * is missing; an empty list is a fact too and means no adapters.
 */
#include "platform/system/network_adapters.h"

#include "platform/linux/system/network_interfaces.h"
#include "platform/simulated/system/simulated_file.h"

namespace platform {

NLOHMANN_DEFINE_TYPE_NON_INTRUSIVE_WITH_DEFAULT(NetworkAdapter, name, description, loopback, up, running,
                                                addresses)

std::vector<NetworkAdapter> networkAdapters() {
    constexpr const char* kFact = "networkAdapters";
    if (simulatedFact(kFact).is_null()) return networkInterfaces();
    return simulatedFact<std::vector<NetworkAdapter>>(kFact);
}

}  // namespace platform
