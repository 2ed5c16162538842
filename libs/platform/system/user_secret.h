#pragma once

#include <optional>
#include <string>

/// Texts that only this user of this machine can read back.
namespace platform {

/// The secret as text for a settings file; nothing when it can't be protected.
std::optional<std::string> protectSecret(const std::string& secret);
/// Nothing when the text is damaged or another user's.
std::optional<std::string> unprotectSecret(const std::string& text);
/// Whether protectSecret() has made the text.
bool isProtectedSecret(const std::string& text);

}  // namespace platform
