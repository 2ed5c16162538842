#include "platform/devices/camera_users.h"

#include "platform/linux/system/open_files.h"
#include "platform/simulated/system/facts.h"
#include "platform/system/folders.h"
#include "platform/system/other_program.h"

namespace platform {
namespace {

bool isVideoNode(const std::filesystem::path& file) {
    return file.parent_path() == "/dev" && file.filename().string().starts_with("video");
}

std::vector<std::string> realUsers() {
    std::vector<std::string> names;
    for (const std::uint32_t process : otherProcessesWith(isVideoNode)) {
        const auto program = programOfProcess(process);
        if (program && program->file.parent_path() != folders::program())
            names.push_back(program->file.filename());
    }
    return names;
}

}  // namespace

std::vector<std::string> programsUsingCameras() {
    return factOr("cameraUsers", realUsers);
}

}  // namespace platform
