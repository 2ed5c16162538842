#include "platform/system/network_adapters.h"

#include "platform/linux/system/network_interfaces.h"
#include "platform/simulated/system/facts.h"

namespace platform {

NLOHMANN_DEFINE_TYPE_NON_INTRUSIVE_WITH_DEFAULT(NetworkAdapter, name, description, loopback, up, running,
                                                addresses)

std::vector<NetworkAdapter> networkAdapters() {
    return factOr("networkAdapters", networkInterfaces);
}

}  // namespace platform
