#pragma once

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>

/// A simulated PC and a home of its own for one test, gone with it. Programs that the test starts are on the
/// same PC.
class ScratchPc {
public:
    ScratchPc() {
        std::string name = (std::filesystem::temp_directory_path() / "pc-XXXXXX").string();
        folder_ = mkdtemp(name.data());
        std::filesystem::create_directories(home());
        set("SIMULATED_PC", folder_ / "pc");
        set("HOME", home());
        set("XDG_DATA_HOME", home() / ".local/share");
        set("XDG_CONFIG_HOME", home() / ".config");
        set("XDG_CACHE_HOME", home() / ".cache");
        set("PULSE_SERVER", folder_ / "no-sound-server");
        std::filesystem::create_directories(folder_ / "pc");
    }
    ~ScratchPc() {
        std::error_code ignored;
        std::filesystem::remove_all(folder_, ignored);
    }
    ScratchPc(const ScratchPc&) = delete;
    ScratchPc& operator=(const ScratchPc&) = delete;

    const std::filesystem::path& folder() const { return folder_; }
    std::filesystem::path home() const { return folder_ / "home"; }
    /// The folder of facts.json, registry.json and firewall.json.
    std::filesystem::path pc() const { return folder_ / "pc"; }

    void write(const std::filesystem::path& file, const std::string& content) const {
        std::filesystem::create_directories((folder_ / file).parent_path());
        std::ofstream(folder_ / file, std::ios::binary) << content;
    }

private:
    static void set(const char* name, const std::filesystem::path& value) { setenv(name, value.c_str(), 1); }

    std::filesystem::path folder_;
};
