#include "platform/system/process.h"

#include <algorithm>
#include <mutex>

#include <pthread.h>
#include <signal.h>
#include <spawn.h>
#include <sys/resource.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

#include "platform/linux/system/descriptor.h"
#include "platform/linux/system/poll_for.h"

namespace platform {
namespace {

/// A write to a pipe or socket that nobody reads fails, as on other systems, and doesn't end the program.
[[maybe_unused]] const auto brokenPipesOnlyFail = signal(SIGPIPE, SIG_IGN);

/// Programs that nobody waits for any more. The system keeps their exit code until somebody asks.
class Forgotten {
public:
    void add(pid_t process) {
        const std::lock_guard lock(mutex_);
        processes_.push_back(process);
    }
    void ask() {
        const std::lock_guard lock(mutex_);
        std::erase_if(processes_, [](pid_t process) { return waitpid(process, nullptr, WNOHANG) != 0; });
    }

private:
    std::mutex mutex_;
    std::vector<pid_t> processes_;
};
Forgotten& forgotten() {
    static Forgotten& list = *new Forgotten;  // Objects that end late may still use it.
    return list;
}

std::optional<pid_t> spawn(const ProgramStart& start, short extraFlags) {
    forgotten().ask();
    std::vector<std::string> texts = start.arguments;
    if (start.programNameFirst) texts.insert(texts.begin(), start.program.string());
    std::vector<char*> arguments;
    for (std::string& text : texts)
        arguments.push_back(text.data());
    arguments.push_back(nullptr);

    posix_spawnattr_t attributes;
    posix_spawnattr_init(&attributes);
    sigset_t signals;
    sigemptyset(&signals);
    posix_spawnattr_setsigmask(&attributes, &signals);
    sigaddset(&signals, SIGPIPE);
    posix_spawnattr_setsigdefault(&attributes, &signals);
    posix_spawnattr_setflags(&attributes,
                             static_cast<short>(POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETSIGDEF | extraFlags));
    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    if (!start.workingFolder.empty())
        posix_spawn_file_actions_addchdir_np(&actions, start.workingFolder.c_str());

    pid_t process = 0;
    const int error =
        posix_spawn(&process, start.program.c_str(), &actions, &attributes, arguments.data(), environ);
    posix_spawn_file_actions_destroy(&actions);
    posix_spawnattr_destroy(&attributes);
    return error == 0 ? std::optional(process) : std::nullopt;
}

/// Kept, since each line of the log shows them and asking the system costs as much as all else of a line.
struct Ids {
    pid_t process = getpid();
    pid_t thread = gettid();
};
Ids& ownIds() {
    thread_local Ids ids;
    [[maybe_unused]] static const int forks = pthread_atfork(nullptr, nullptr, [] { ownIds() = Ids(); });
    return ids;
}

}  // namespace

struct ChildProcess::Process {
    explicit Process(pid_t started)
        : id(started), ended(static_cast<int>(syscall(SYS_pidfd_open, started, 0))) {}
    ~Process() {
        if (!exitCode) forgotten().add(id);
    }

    pid_t id;
    Descriptor ended;  ///< Readable from the program's end on.
    std::optional<int> exitCode;
};

std::optional<ChildProcess> ChildProcess::start(const ProgramStart& start) {
    const auto process = spawn(start, 0);
    if (!process) return std::nullopt;
    return ChildProcess(std::make_unique<Process>(*process));
}

ChildProcess::ChildProcess(std::unique_ptr<Process> process) : process_(std::move(process)) {}
ChildProcess::ChildProcess(ChildProcess&&) noexcept = default;
ChildProcess& ChildProcess::operator=(ChildProcess&&) noexcept = default;
ChildProcess::~ChildProcess() = default;

std::uint32_t ChildProcess::id() const {
    return static_cast<std::uint32_t>(process_->id);
}

ProcessWait ChildProcess::wait(std::chrono::milliseconds time, int& exitCode) {
    if (!process_->exitCode) {
        pollfd ended{process_->ended.get(), POLLIN, 0};
        const int ready = process_->ended ? pollFor({&ended, 1}, time) : -1;
        if (ready == 0) return ProcessWait::TimedOut;
        int status = 0;
        if (ready < 0 || waitpid(process_->id, &status, 0) < 0) return ProcessWait::Failed;
        process_->exitCode = WIFEXITED(status) ? WEXITSTATUS(status) : 128 + WTERMSIG(status);
    }
    exitCode = *process_->exitCode;
    return ProcessWait::Exited;
}

void ChildProcess::kill() {
    if (!process_->exitCode) ::kill(process_->id, SIGKILL);
}

bool startDetached(const ProgramStart& start) {
    const auto process = spawn(start, POSIX_SPAWN_SETSID);
    if (process) forgotten().add(*process);
    return process.has_value();
}

std::filesystem::path ownProgramFile() {
    std::error_code error;
    return std::filesystem::read_symlink("/proc/self/exe", error);
}

std::uint32_t ownProcessId() {
    return static_cast<std::uint32_t>(ownIds().process);
}
std::uint32_t ownThreadId() {
    return static_cast<std::uint32_t>(ownIds().thread);
}

void lowerOwnPriority() {
    constexpr int kBelowNormal = 10;
    setpriority(PRIO_PROCESS, 0, kBelowNormal);
}

void endOwnProcess(int exitCode) {
    _exit(exitCode);
}

}  // namespace platform
