#pragma once

#include <optional>
#include <string>

/// Rules for firmware versions such as "v1.3.1.8_build7" or, from the factory, "1.3.1.8_fac_build7". They
/// differ on purpose: the thresholds of their callers are set for exactly these rules.
namespace uvc {

/// Whether the version is at least 0.2.20.5. An empty text is.
bool CompareFirmwareVersion(const std::string& version);

/// Whether the offered version is newer than the camera's, by number; nothing when they can't be compared.
std::optional<bool> ParseVersion(const std::string& offered, const std::string& current);

/// Whether the version lies above the threshold, as text and without the digit before "_build".
bool CompareVersionString(const std::string& version, const std::string& threshold);

/// Whether the version lies above the threshold by its five numbers. Numbers that are missing count as 0.
[[nodiscard]] bool isAboveByNumbers(const std::string& version, const std::string& threshold);

}  // namespace uvc
