#pragma once

#include <cstdio>
#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include <fcntl.h>
#include <gtest/gtest.h>
#include <signal.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

/// A run of one of the tools that lie beside the test program. It ends with the thread that started it, so
/// that a test that crashes leaves nothing behind.
class ToolProcess {
public:
    ToolProcess(const std::string& tool, const std::vector<std::string>& words) : tool_(tool) {
        std::string program = std::filesystem::read_symlink("/proc/self/exe").replace_filename(tool);
        std::vector<char*> arguments{program.data()};
        for (const std::string& word : words)
            arguments.push_back(const_cast<char*>(word.c_str()));
        arguments.push_back(nullptr);
        int ends[2];
        if (::pipe2(ends, O_CLOEXEC) != 0) return;
        process_ = ::fork();
        if (process_ == 0) {
            ::prctl(PR_SET_PDEATHSIG, SIGTERM);
            ::dup2(ends[1], STDOUT_FILENO);
            ::execv(program.c_str(), arguments.data());
            ::_exit(127);
        }
        ::close(ends[1]);
        output_ = ::fdopen(ends[0], "r");
    }
    ~ToolProcess() {
        end(SIGTERM);
        if (output_) std::fclose(output_);
    }
    ToolProcess(const ToolProcess&) = delete;
    ToolProcess& operator=(const ToolProcess&) = delete;

    /// Runs a tool to its end and returns what it prints. It must succeed.
    static std::string outputOf(const std::string& tool, const std::vector<std::string>& words) {
        ToolProcess process(tool, words);
        std::string text;
        char piece[4096];
        while (const std::size_t size = std::fread(piece, 1, sizeof piece, process.output_))
            text.append(piece, size);
        EXPECT_EQ(process.wait(), 0) << tool << " " << words.front() << " failed";
        return text;
    }

    /// Waits for the next line that it prints, and gives it without its line break; nothing at its end.
    std::optional<std::string> readLine() {
        std::string line;
        for (int letter = 0; (letter = std::fgetc(output_)) != EOF; line += static_cast<char>(letter)) {
            if (letter == '\n') return line;
        }
        return std::nullopt;
    }

    /// Ends it; with SIGKILL without a word to anyone.
    void end(int signal) {
        if (process_ <= 0) return;
        ::kill(process_, signal);
        EXPECT_TRUE(wait() == 0 || signal == SIGKILL) << tool_ << " didn't end well";
    }

private:
    int wait() {
        int status = 0;
        ::waitpid(process_, &status, 0);
        process_ = 0;
        return status;
    }

    std::string tool_;
    pid_t process_ = 0;
    FILE* output_ = nullptr;
};
