#pragma once

#include <algorithm>
#include <cstdio>
#include <string>
#include <vector>

#include <fcntl.h>
#include <gtest/gtest.h>
#include <signal.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

/// Simulated cameras for one test, on the simulated PC of its ScratchPc, which has to be made before. The
/// test program names camsim in CMake: house_test(... NEEDS camsim).
///
///     ScratchPc pc;
///     Camsim cameras({"--camera", "4c05", "--camera", "4c02"});
///     cameras.tell({"unplug", cameras.serial()});
///
/// The cameras end with the thread that made them, so that a test that crashes leaves none behind.
class Camsim {
public:
    /// Returns when every camera answers. The words are those of `camsim run`; without any it is one 4c06.
    explicit Camsim(std::vector<std::string> words = {}) {
        words.insert(words.begin(), "run");
        FILE* output = nullptr;
        process_ = start(words, output);
        const std::size_t wanted = countCameras(words);
        char line[256];
        while (serials_.size() < wanted && std::fgets(line, sizeof line, output)) {
            const std::string text(line);
            if (text.starts_with("ready ")) serials_.push_back(text.substr(6, text.size() - 7));
        }
        std::fclose(output);
        EXPECT_EQ(serials_.size(), wanted) << "camsim didn't start its cameras";
    }
    ~Camsim() { end(SIGTERM); }
    Camsim(const Camsim&) = delete;
    Camsim& operator=(const Camsim&) = delete;

    /// Serial number of a camera, in the order of the words that named them.
    const std::string& serial(std::size_t camera = 0) const { return serials_.at(camera); }

    /// Runs camsim with these words, as {"set", serial, "privacy=1"}, and returns what it prints. It must
    /// succeed.
    static std::string tell(const std::vector<std::string>& words) {
        FILE* output = nullptr;
        const pid_t process = start(words, output);
        std::string text;
        char piece[4096];
        while (const std::size_t size = std::fread(piece, 1, sizeof piece, output))
            text.append(piece, size);
        std::fclose(output);
        int status = 0;
        waitpid(process, &status, 0);
        EXPECT_EQ(status, 0) << "camsim " << words.front() << " failed";
        return text;
    }

    /// Ends the cameras; with SIGKILL without a word to anyone.
    void end(int signal) {
        if (process_ <= 0) return;
        ::kill(process_, signal);
        int status = 0;
        waitpid(process_, &status, 0);
        process_ = 0;
        EXPECT_TRUE(status == 0 || signal == SIGKILL) << "camsim didn't end well";
    }

private:
    static std::size_t countCameras(const std::vector<std::string>& words) {
        return std::max<std::size_t>(std::ranges::count(words, "--camera"), 1);
    }

    /// camsim lies beside the test program.
    static pid_t start(const std::vector<std::string>& words, FILE*& output) {
        char own[4096];
        const ssize_t size = ::readlink("/proc/self/exe", own, sizeof own);
        std::string program(own, size > 0 ? static_cast<std::size_t>(size) : 0);
        program.replace(program.rfind('/') + 1, std::string::npos, "camsim");
        std::vector<char*> arguments{program.data()};
        for (const std::string& word : words)
            arguments.push_back(const_cast<char*>(word.c_str()));
        arguments.push_back(nullptr);
        int ends[2];
        if (::pipe2(ends, O_CLOEXEC) != 0) return 0;
        const pid_t process = ::fork();
        if (process == 0) {
            ::prctl(PR_SET_PDEATHSIG, SIGTERM);  // A test that crashes leaves no cameras behind.
            ::dup2(ends[1], STDOUT_FILENO);
            ::execv(program.c_str(), arguments.data());
            ::_exit(127);
        }
        ::close(ends[1]);
        output = ::fdopen(ends[0], "r");
        return process;
    }

    pid_t process_ = 0;
    std::vector<std::string> serials_;
};
