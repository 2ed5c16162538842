#pragma once

#include <cstdint>

namespace platform {

/// What a device or its driver answers: a number that the log shows in decimal. Negative is a failure.
using DeviceResult = std::int32_t;

namespace device_result {
inline constexpr DeviceResult kOk = 0;
inline constexpr DeviceResult kFalse = 1;  ///< Done, but there was nothing.
inline constexpr DeviceResult kFailed = static_cast<DeviceResult>(0x80004005);
inline constexpr DeviceResult kMoreData = static_cast<DeviceResult>(0x800700EA);
inline constexpr DeviceResult kUnknownUnit = static_cast<DeviceResult>(0x80070492);
inline constexpr DeviceResult kUnknownSelector = static_cast<DeviceResult>(0x80070490);
inline constexpr DeviceResult kNotWorking = static_cast<DeviceResult>(0x8007001F);  ///< Unplugged.
inline constexpr DeviceResult kTimedOut = static_cast<DeviceResult>(0x800705B4);
inline constexpr DeviceResult kAccessDenied = static_cast<DeviceResult>(0x80070005);
/// The system's driver has no way to this control, whether the device has it or not.
inline constexpr DeviceResult kNotInDriver = static_cast<DeviceResult>(0x80004001);
}  // namespace device_result

}  // namespace platform
