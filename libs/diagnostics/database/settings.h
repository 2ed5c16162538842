#pragma once

#include <filesystem>

#include "diagnostics/uuid.h"

namespace crashpad {

/// What a crash database remembers beside its reports. Each call reads the file anew.
class Settings {
public:
    explicit Settings(std::filesystem::path file) : file_(std::move(file)) {}

    /// False in a new database.
    [[nodiscard]] bool GetUploadsEnabled() const;
    [[nodiscard]] bool SetUploadsEnabled(bool enabled) const;
    /// Random, and the same for all reports of this database; zero until something was set.
    [[nodiscard]] UUID GetClientID() const;

private:
    std::filesystem::path file_;
};

}  // namespace crashpad
