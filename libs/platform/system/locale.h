#pragma once

#include <string>

namespace platform {

/// ISO codes such as "zh" and "CN"; empty where the system names none.
struct SystemLocale {
    std::string language;
    std::string territory;
};
SystemLocale systemLocale();

}  // namespace platform
