#pragma once

#include <vector>

#include "platform/system/machine.h"

namespace platform {

/// What NVIDIA's driver says; empty without it.
std::vector<machine::CudaDevice> askCudaForDevices();

}  // namespace platform
