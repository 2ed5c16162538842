#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "platform/system/process.h"

/// PulseAudio's own player and recorder, or another program, under the name of a program for calls.
class Caller {
public:
    Caller(const std::filesystem::path& file, std::vector<std::string> arguments,
           const char* original = "/usr/bin/pacat") {
        std::filesystem::copy_file(original, file, std::filesystem::copy_options::skip_existing);
        process_ = platform::ChildProcess::start({.program = file, .arguments = std::move(arguments)});
    }
    ~Caller() {
        int exitCode = 0;
        process_->kill();
        process_->wait(std::chrono::seconds(20), exitCode);
    }
    std::uint32_t id() const { return process_->id(); }

private:
    std::optional<platform::ChildProcess> process_;
};
