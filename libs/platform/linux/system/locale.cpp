/*
 * Takes the user's language and region from the first of three variables that is set and not
 * empty.
 */
#include "platform/system/locale.h"

#include <algorithm>
#include <cstdlib>

namespace platform {

/// From a name such as "zh_CN.UTF-8".
SystemLocale systemLocale() {
    for (const char* variable : {"LC_ALL", "LC_MESSAGES", "LANG"}) {
        const char* const value = std::getenv(variable);
        if (!value || !*value) continue;
        std::string name = value;
        // "zh_CN.UTF-8" is cut to "zh_CN", which gives "zh" and "CN"; a plain "de" stays whole and
        // has no region.
        name.resize(std::min(name.find_first_of(".@"), name.size()));
        if (name == "C" || name == "POSIX") return {};
        const std::size_t separator = name.find('_');
        return {name.substr(0, separator), separator == std::string::npos ? "" : name.substr(separator + 1)};
    }
    return {};
}

}  // namespace platform
