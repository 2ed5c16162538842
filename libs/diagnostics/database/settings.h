#pragma once

#include <filesystem>
#include <optional>

#include "diagnostics/uuid.h"

namespace crashpad {

/// What a crash database remembers beside its reports. Each call reads the file anew.
class Settings {
public:
    explicit Settings(std::filesystem::path file) : file_(std::move(file)) {}

    /// Whether reports may be sent. Nothing while the user hasn't decided, as in a new database: they wait.
    [[nodiscard]] std::optional<bool> GetUploadsEnabled() const;
    [[nodiscard]] bool SetUploadsEnabled(std::optional<bool> enabled) const;
    /// Random, and the same for all reports of this database; zero until something was set.
    [[nodiscard]] UUID GetClientID() const;

private:
    std::filesystem::path file_;
};

}  // namespace crashpad
