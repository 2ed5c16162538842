#pragma once

#include <csignal>
#include <functional>

#include <sys/wait.h>
#include <unistd.h>

/// A second process, split off from the test. It does its work, tells so, and then holds what it has until it
/// is killed.
class OtherProcess {
public:
    explicit OtherProcess(const std::function<bool()>& work) {
        int ready[2];
        if (pipe(ready) != 0) return;
        process_ = fork();
        if (process_ == 0) {
            const char result = work() ? 'y' : 'n';
            [[maybe_unused]] const auto written = write(ready[1], &result, 1);
            while (true)
                pause();
        }
        char result = 0;
        succeeded_ = read(ready[0], &result, 1) == 1 && result == 'y';
        close(ready[0]);
        close(ready[1]);
    }
    ~OtherProcess() { kill(); }
    OtherProcess(const OtherProcess&) = delete;
    OtherProcess& operator=(const OtherProcess&) = delete;

    bool succeeded() const { return succeeded_; }
    void kill() {
        if (process_ <= 0) return;
        ::kill(process_, SIGKILL);
        waitpid(process_, nullptr, 0);
        process_ = 0;
    }

private:
    pid_t process_ = 0;
    bool succeeded_ = false;
};
