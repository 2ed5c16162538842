#pragma once

#include <chrono>
#include <cstdio>
#include <filesystem>
#include <string>

#include <sys/types.h>

/// A program whose input and output are the test's. It ends with this object, or with the test's thread.
class Conversation {
public:
    /// The command is a shell's.
    explicit Conversation(const std::string& command);
    ~Conversation();
    Conversation(const Conversation&) = delete;
    Conversation& operator=(const Conversation&) = delete;

    void say(const std::string& line);
    /// Without its line break; empty at the end of the output, and then ended() is true.
    std::string nextLine();
    [[nodiscard]] bool ended() const { return std::feof(output_) != 0; }

private:
    pid_t process_ = 0;
    std::FILE* input_ = nullptr;
    std::FILE* output_ = nullptr;
};

/// A Linux in QEMU with Debian's own drivers, into which the cameras of the running camsim are plugged over
/// USB. It sees this machine's files and runs our programs as they are. Its processor is emulated: test
/// content there, never speed.
class Guest {
public:
    /// For how long a test waits for what happens in there.
    static constexpr std::chrono::minutes kPatience{10};

    struct Answer {
        int exitCode = -1;
        std::string output;  ///< With the errors.
    };

    /// The folder is the guest's working folder, and the only one in which it can write for the host to see.
    explicit Guest(const std::filesystem::path& folder);

    /// One line for the guest's shell, which keeps its variables. Our programs are found by their names.
    Answer run(const std::string& command);
    /// Repeats a command until it succeeds.
    [[nodiscard]] bool eventually(const std::string& command);

private:
    Answer nextAnswer();

    Conversation usb_;
    Conversation console_;
};
