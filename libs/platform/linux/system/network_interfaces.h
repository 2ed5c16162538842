#pragma once

#include "platform/system/network_adapters.h"

namespace platform {

/// The kernel's interfaces that have an IPv4 address.
std::vector<NetworkAdapter> networkInterfaces();

}  // namespace platform
