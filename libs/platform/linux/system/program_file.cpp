#include "platform/system/program_file.h"

namespace platform {

std::string programFileName(std::string_view program) {
    return std::string(program);
}

}  // namespace platform
