#include "platform/system/log_file.h"

namespace platform {

std::FILE* openLogFile(const std::filesystem::path& path, bool append) {
    return std::fopen(path.c_str(), append ? "a+e" : "w+e");
}

}  // namespace platform
