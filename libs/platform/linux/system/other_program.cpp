#include "platform/system/other_program.h"

#include <string_view>

#include <signal.h>

namespace platform {
namespace {

std::string without(std::string text, std::string_view ending) {
    if (text.ends_with(ending)) text.resize(text.size() - ending.size());
    return text;
}

}  // namespace

std::optional<OtherProgram> programOfProcess(std::uint32_t processId) {
    std::error_code error;
    const auto link = std::filesystem::read_symlink("/proc/" + std::to_string(processId) + "/exe", error);
    if (error) return std::nullopt;
    // An update replaces the file of a program that is running.
    const std::filesystem::path file = without(link, " (deleted)");
    std::string name = file.filename();
    // Distributions add the first two to the names of browsers.
    for (const std::string_view ending : {"-esr", "-bin", ".exe"})
        name = without(name, ending);
    return OtherProgram{.file = file, .name = name + ".exe"};
}

void endProcess(std::uint32_t processId) {
    kill(static_cast<pid_t>(processId), SIGKILL);
}

}  // namespace platform
