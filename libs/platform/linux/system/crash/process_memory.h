#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "platform/linux/system/descriptor.h"
#include "platform/system/process_snapshot.h"

namespace platform::crash {

/// The memory of another process.
class ProcessMemory {
public:
    /// `folder` is the process's own below /proc.
    explicit ProcessMemory(const std::filesystem::path& folder);

    [[nodiscard]] const std::string& maps() const { return maps_; }
    /// The program and its libraries, in the order of their addresses.
    [[nodiscard]] std::vector<ModuleSnapshot> modules() const;
    /// Fills in the stack of a thread whose registers are known, and nothing of what lies beyond it.
    void readStack(ThreadSnapshot& thread, std::uint64_t mostBytes) const;

private:
    struct Mapping {
        std::uint64_t begin = 0;
        std::uint64_t end = 0;
        std::string access;  ///< For example "r-xp".
        std::string file;
    };

    /// Shorter than asked for where the memory ends.
    [[nodiscard]] std::string read(std::uint64_t address, std::uint64_t size) const;
    template <class T>
    [[nodiscard]] T readOrZero(std::uint64_t address) const;
    [[nodiscard]] std::string buildIdOf(std::uint64_t module) const;
    [[nodiscard]] std::string buildIdIn(std::uint64_t notes, std::uint64_t size) const;

    Descriptor memory_;
    std::uint64_t mainStackEnd_;
    std::string maps_;
    std::vector<Mapping> mappings_;
};

}  // namespace platform::crash
