/*
 * Asks the CUDA driver library for the name and compute capability of each device. The library is
 * opened at run time and its functions are looked up by name, so the program also starts on a PC
 * without it. Each of these calls answers 0 for success.
 */
#include "platform/linux/system/cuda_devices.h"

#include <array>

#include "platform/system/shared_library.h"

namespace platform {
namespace {

// The driver's numbers for a device's compute capability.
constexpr int kMajor = 75, kMinor = 76;

}  // namespace

std::vector<machine::CudaDevice> askCudaForDevices() {
    const auto driver = SharedLibrary::open("libcuda.so.1");
    if (!driver) return {};
    auto* const start = driver->function<int(unsigned flags)>("cuInit");
    auto* const count = driver->function<int(int* devices)>("cuDeviceGetCount");
    auto* const open = driver->function<int(int* device, int index)>("cuDeviceGet");
    auto* const name = driver->function<int(char* name, int room, int device)>("cuDeviceGetName");
    auto* const read = driver->function<int(int* value, int attribute, int device)>("cuDeviceGetAttribute");
    int devices = 0;
    // The order matters: cuInit has to succeed before any other call to the driver.
    if (!start || !count || !open || !name || !read || start(0) != 0 || count(&devices) != 0) return {};

    std::vector<machine::CudaDevice> found;
    for (int index = 0; index < devices; ++index) {
        int device = 0;
        std::array<char, 256> text{};
        machine::CudaDevice card;
        // cuDeviceGet fills in the handle that the other three need. A device that fails one of
        // them is left out, and the rest are still listed.
        if (open(&device, index) != 0 || name(text.data(), int(text.size()), device) != 0 ||
            read(&card.major, kMajor, device) != 0 || read(&card.minor, kMinor, device) != 0)
            continue;
        card.name = text.data();
        found.push_back(card);
    }
    return found;
}

}  // namespace platform
