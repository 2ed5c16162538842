#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

namespace platform::crash {

using Annotations = std::map<std::string, std::string>;

/// The exception code of a dump that a process asked for without having crashed.
inline constexpr std::uint32_t kNoCrashCode = 0x517a7ed;

/// The registers of an x86-64 processor that a debugger needs to walk a stack.
struct Registers {
    /// In the processor's own order: rax, rcx, rdx, rbx, rsp, rbp, rsi, rdi, r8 to r15.
    std::array<std::uint64_t, 16> general{};
    std::uint64_t instructionPointer = 0;
    std::uint32_t flags = 0;
    std::uint64_t threadPointer = 0;  ///< To the system's record of the thread.

    [[nodiscard]] std::uint64_t stackPointer() const { return general[4]; }
};

struct ThreadSnapshot {
    std::uint32_t id = 0;
    std::string name;
    Registers registers;
    std::uint64_t stackAddress = 0;
    std::string stack;  ///< The bytes of the innermost calls; empty when they can't be read.
};

/// The program, or a library that it has loaded.
struct ModuleSnapshot {
    std::string file;
    std::uint64_t address = 0;
    std::uint64_t size = 0;
    std::string buildId;  ///< The bytes by which a debugger knows that it has the right file.
    Annotations annotations;
};

/// A process at the moment of its crash.
struct ProcessSnapshot {
    std::uint32_t processId = 0;
    std::uint32_t exceptionCode = 0;      ///< On Linux the signal's number.
    std::uint32_t exceptionDetail = 0;    ///< On Linux the signal's code.
    std::uint64_t exceptionAddress = 0;   ///< What could not be reached.
    std::vector<ThreadSnapshot> threads;  ///< The one that crashed is the first, and is never missing.
    std::vector<ModuleSnapshot> modules;  ///< The program is the first, and is never missing.
    std::string systemName;
    /// Linux's own list of the process's memory, empty when it can't be read; nothing on other systems.
    std::optional<std::string> linuxMaps;
};

}  // namespace platform::crash
