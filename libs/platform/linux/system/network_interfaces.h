#pragma once

#include "platform/system/network_adapters.h"

namespace platform {

/// The kernel's interfaces that have an IPv4 address.
std::vector<NetworkAdapter> networkInterfaces();
/// The names of those that lead to other machines.
std::vector<std::string> interfacesToOthers();

}  // namespace platform
