#include "platform/system/autostart.h"

#include <cstdlib>
#include <fstream>

namespace platform::autostart {
namespace {

namespace fs = std::filesystem;

fs::path entryFile(const std::string& name) {
    const char* chosen = std::getenv("XDG_CONFIG_HOME");
    const char* home = std::getenv("HOME");
    const fs::path settings = chosen && *chosen == '/' ? chosen : fs::path(home ? home : "/") / ".config";
    return settings / "autostart" / (name + ".desktop");
}

/// A desktop entry's command is unescaped twice: as a value, and as a quoted word.
std::string quoted(const fs::path& program) {
    std::string word = "\"";
    for (const char letter : program.string()) {
        if (letter == '"' || letter == '`' || letter == '$' || letter == '\\') word += "\\\\";
        if (letter == '\\' || letter == '%') word += letter;
        word += letter == '\n' ? "\\n" : std::string(1, letter);
    }
    return word + '"';
}

}  // namespace

bool add(const std::string& name, const fs::path& program) {
    const fs::path file = entryFile(name);
    std::error_code ignored;
    fs::create_directories(file.parent_path(), ignored);
    std::ofstream entry(file);
    entry << "[Desktop Entry]\nType=Application\nName=" << name << "\nExec=" << quoted(program) << '\n';
    return entry.flush().good();
}

void remove(const std::string& name) {
    std::error_code ignored;
    fs::remove(entryFile(name), ignored);
}

}  // namespace platform::autostart
