#pragma once

#include <chrono>
#include <cstdint>
#include <filesystem>
#include <memory>
#include <optional>
#include <string>
#include <vector>

namespace platform {

/// How a program is started. Arguments are passed as they are; no shell sees them.
struct ProgramStart {
    std::filesystem::path program;
    std::vector<std::string> arguments;
    std::filesystem::path workingFolder;  ///< Empty: the starter's own.
    bool programNameFirst = true;  ///< False: the program's first argument takes the place of its name.
    bool withConsole =
        true;  ///< False: it reads nothing from the starter's console and writes nothing there.
};

/// The numbers are those that the encoder probe stores and logs.
enum class ProcessWait { Exited = 0, TimedOut = 1, Failed = 3 };

/// A program that was started and can be waited for. Destroying the object neither waits nor kills.
class ChildProcess {
public:
    [[nodiscard]] static std::optional<ChildProcess> start(const ProgramStart& start);

    ChildProcess(ChildProcess&&) noexcept;
    ChildProcess& operator=(ChildProcess&&) noexcept;
    ~ChildProcess();

    std::uint32_t id() const;
    /// Waits for the end, for ever with a negative time. May be called again after a time-out. A program that
    /// a signal ended has exited with a code that isn't 0.
    ProcessWait wait(std::chrono::milliseconds time, int& exitCode);
    void kill();

private:
    struct Process;
    explicit ChildProcess(std::unique_ptr<Process> process);
    std::unique_ptr<Process> process_;
};

/// Starts a program that goes on when this one ends, and that nobody has to wait for. Returns its process id;
/// when it fails, errno tells why.
[[nodiscard]] std::optional<std::uint32_t> startDetached(const ProgramStart& start);

std::filesystem::path ownProgramFile();
std::uint32_t ownProcessId();
std::uint32_t ownThreadId();

/// Lets the work of all other programs go before this one's, for good.
void lowerOwnPriority();

/// Ends this process at once: nothing is flushed, no destructor runs.
[[noreturn]] void endOwnProcess(int exitCode);

}  // namespace platform
