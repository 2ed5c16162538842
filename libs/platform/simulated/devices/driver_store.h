#pragma once

#include <cstdint>
#include <string>

/// The simulated PC's installed drivers and trusted publishers, and the log of what was asked of its setup.
namespace platform::simulated::driver_store {

struct Driver {
    std::string hardwareId;  ///< Of the devices that it serves.
    std::string service;
    bool filter = false;
};

/// "USB\VID_4255&PID_1234"
[[nodiscard]] std::string hardwareIdOf(std::uint16_t vendorId, std::uint16_t productId);

/// Keeps the inf under its name, in place of an earlier one.
[[nodiscard]] bool add(const std::string& infName, const std::string& inf, const Driver& driver);
[[nodiscard]] bool trust(const std::string& certificate);
/// Whether an installed driver lets programs talk to this device directly.
[[nodiscard]] bool givesRawAccess(std::uint16_t vendorId, std::uint16_t productId);
/// Appends a line to "setup.log".
void log(const std::string& line);

}  // namespace platform::simulated::driver_store
