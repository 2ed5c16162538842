#include <cstdint>

/// Where a PC has two graphics cards, the driver runs a program that exports this on the faster one.
extern "C" const std::uint32_t NvOptimusEnablementCuda = 1;
