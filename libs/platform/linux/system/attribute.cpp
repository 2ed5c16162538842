/*
 * Reads with `getline`, which drops the line break and leaves the string empty on failure.
 */
#include "platform/linux/system/attribute.h"

#include <fstream>

namespace platform {

std::string readAttribute(const std::filesystem::path& file) {
    std::ifstream stream(file);
    std::string line;
    std::getline(stream, line);
    return line;
}

}  // namespace platform
