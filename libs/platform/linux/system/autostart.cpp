/*
 * Lets a program start with the user's session by writing a desktop entry into the autostart
 * folder, and takes it back by deleting that file. Both ways derive the file from the name alone,
 * so `remove` needs the same name as `add`.
 */
#include "platform/system/autostart.h"

#include <cstdlib>
#include <fstream>

#include "platform/system/folders.h"

namespace platform::autostart {
namespace {

namespace fs = std::filesystem;

fs::path entryFile(const std::string& name) {
    const char* chosen = std::getenv("XDG_CONFIG_HOME");
    // A relative or empty value is passed over in favour of `.config` in the home folder.
    const fs::path settings = chosen && *chosen == '/' ? chosen : folders::home() / ".config";
    return settings / "autostart" / (name + ".desktop");
}

/// A path as a word of a command.
std::string quoted(const std::string& path) {
    std::string word = "\"";
    for (const char letter : path) {
        if (letter == '"' || letter == '`' || letter == '$' || letter == '\\') word += '\\';
        // A single percent sign would begin a field code in `Exec`.
        if (letter == '%') word += '%';
        word += letter;
    }
    return word + '"';
}

/// Any text as a value of a desktop entry.
std::string escaped(const std::string& text) {
    std::string value;
    for (const char letter : text) {
        if (letter == '\\') value += '\\';
        value += letter == '\n' ? "\\n" : std::string(1, letter);
    }
    return value;
}

}  // namespace

// `Exec` is quoted first and escaped second, because a reader undoes them in the opposite order:
// `/a$b` becomes `"/a\$b"` and then `"/a\\$b"`.
bool add(const std::string& name, const fs::path& program) {
    const fs::path file = entryFile(name);
    std::error_code ignored;
    fs::create_directories(file.parent_path(), ignored);
    std::ofstream entry(file);
    // Once the program is removed, the entry is passed over.
    entry << "[Desktop Entry]\nType=Application\nName=" << name << "\nTryExec=" << escaped(program)
          << "\nExec=" << escaped(quoted(program)) << '\n';
    // Buffered text may fail only when it is flushed. A folder that could not be made shows here
    // too, as the file did not open.
    return entry.flush().good();
}

void remove(const std::string& name) {
    std::error_code ignored;
    fs::remove(entryFile(name), ignored);
}

}  // namespace platform::autostart
