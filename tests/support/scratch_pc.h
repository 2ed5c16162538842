#pragma once

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>

#include <unistd.h>

/// A simulated PC and a home of its own for one test, gone with it. Programs that the test starts are on the
/// same PC. The folder of a test program that was killed goes with the next test.
class ScratchPc {
public:
    ScratchPc() {
        const std::filesystem::path temporary = std::filesystem::temp_directory_path();
        removeLeftovers(temporary);
        std::string name = temporary / (kName + ("." + std::to_string(getpid())) + ".XXXXXX");
        folder_ = mkdtemp(name.data());
        std::filesystem::create_directories(home());
        set("SIMULATED_PC", folder_ / "pc");
        set("HOME", home());
        set("XDG_DATA_HOME", home() / ".local/share");
        set("XDG_CONFIG_HOME", home() / ".config");
        set("XDG_CACHE_HOME", home() / ".cache");
        set("TMPDIR", folder_);
        set("PULSE_SERVER", folder_ / "no-sound-server");
        std::filesystem::create_directories(folder_ / "pc");
    }
    ~ScratchPc() {
        set("TMPDIR", folder_.parent_path());
        std::error_code ignored;
        std::filesystem::remove_all(folder_, ignored);
    }
    ScratchPc(const ScratchPc&) = delete;
    ScratchPc& operator=(const ScratchPc&) = delete;

    const std::filesystem::path& folder() const { return folder_; }
    std::filesystem::path home() const { return folder_ / "home"; }
    /// The folder of facts.json and of what the PC itself writes.
    std::filesystem::path pc() const { return folder_ / "pc"; }

    void write(const std::filesystem::path& file, const std::string& content) const {
        std::filesystem::create_directories((folder_ / file).parent_path());
        std::ofstream(folder_ / file, std::ios::binary) << content;
    }

private:
    /// The folder's name begins with it; the number of the test's process and a random word follow.
    static constexpr const char* kName = "korvel-test";

    static void removeLeftovers(const std::filesystem::path& temporary) {
        for (const auto& entry : std::filesystem::directory_iterator(temporary)) {
            const std::filesystem::path nameAndProcess = entry.path().stem();
            if (nameAndProcess.stem() != kName || !nameAndProcess.has_extension()) continue;
            const std::string process = nameAndProcess.extension().string().substr(1);
            std::error_code ignored;
            if (!std::filesystem::exists("/proc/" + process)) std::filesystem::remove_all(entry, ignored);
        }
    }
    static void set(const char* name, const std::filesystem::path& value) { setenv(name, value.c_str(), 1); }

    std::filesystem::path folder_;
};
