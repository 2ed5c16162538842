#include "platform/system/process.h"

#include <algorithm>
#include <cerrno>
#include <mutex>

#include <fcntl.h>
#include <pthread.h>
#include <signal.h>
#include <spawn.h>
#include <sys/eventfd.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

#include "platform/linux/system/descriptor.h"
#include "platform/linux/system/poll_for.h"
#include "platform/system/private_files.h"

namespace platform {
namespace {

/// A write to a pipe or socket that nobody reads fails, as on other systems, and doesn't end the program.
[[maybe_unused]] const auto brokenPipesOnlyFail = signal(SIGPIPE, SIG_IGN);

/// What the user has set. His other programs go on to write files so.
std::optional<mode_t> usualMask;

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

/// Everything that the system needs to start a program. The program gets no descriptor but the console's.
class Spawn {
public:
    Spawn(const ProgramStart& start, short extraFlags) : program_(start.program), texts_(start.arguments) {
        if (start.programNameFirst) texts_.insert(texts_.begin(), start.program.string());
        for (std::string& text : texts_)
            arguments_.push_back(text.data());
        arguments_.push_back(nullptr);
        prepareSignals(extraFlags);
        prepareFiles(start);
    }
    ~Spawn() {
        posix_spawn_file_actions_destroy(&actions_);
        posix_spawnattr_destroy(&attributes_);
    }
    Spawn(const Spawn&) = delete;
    Spawn& operator=(const Spawn&) = delete;

    /// Returns the error number. It takes no lock and no memory, so a forked process may call it.
    int run(pid_t& process) const {
        return posix_spawn(&process, program_.c_str(), &actions_, &attributes_, arguments_.data(), environ);
    }

private:
    void prepareSignals(short extraFlags) {
        posix_spawnattr_init(&attributes_);
        sigset_t signals;
        sigemptyset(&signals);
        posix_spawnattr_setsigmask(&attributes_, &signals);
        sigaddset(&signals, SIGPIPE);
        posix_spawnattr_setsigdefault(&attributes_, &signals);
        posix_spawnattr_setflags(
            &attributes_, static_cast<short>(POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETSIGDEF | extraFlags));
    }
    void prepareFiles(const ProgramStart& start) {
        posix_spawn_file_actions_init(&actions_);
        if (!start.workingFolder.empty())
            posix_spawn_file_actions_addchdir_np(&actions_, start.workingFolder.c_str());
        if (!start.withConsole) {
            for (const int console : {STDIN_FILENO, STDOUT_FILENO, STDERR_FILENO})
                posix_spawn_file_actions_addopen(&actions_, console, "/dev/null", O_RDWR, 0);
        }
        posix_spawn_file_actions_addclosefrom_np(&actions_, STDERR_FILENO + 1);
    }

    const std::filesystem::path program_;
    std::vector<std::string> texts_;
    std::vector<char*> arguments_;
    posix_spawnattr_t attributes_;
    posix_spawn_file_actions_t actions_;
};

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
    forgotten().ask();
    pid_t process = 0;
    if (Spawn(start, 0).run(process) != 0) return std::nullopt;
    return ChildProcess(std::make_unique<Process>(process));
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

std::optional<std::uint32_t> startDetached(const ProgramStart& start) {
    // A go-between starts it and ends at once, so that it is no child of this process, which would have to
    // wait for it. _Fork runs no handlers of other libraries.
    const Spawn spawn(start, POSIX_SPAWN_SETSID);
    const Descriptor answer(eventfd(0, EFD_CLOEXEC));
    const pid_t goBetween = answer ? _Fork() : -1;
    if (goBetween < 0) return std::nullopt;
    if (goBetween == 0) {
        if (usualMask) umask(*usualMask);
        pid_t process = 0;
        const int error = spawn.run(process);
        eventfd_write(answer.get(), process);
        _exit(error);
    }
    int status = 0;
    while (waitpid(goBetween, &status, 0) < 0 && errno == EINTR) {
    }
    errno = WIFEXITED(status) ? WEXITSTATUS(status) : ECHILD;
    eventfd_t process = 0;
    if (errno != 0 || eventfd_read(answer.get(), &process) != 0) return std::nullopt;
    return static_cast<std::uint32_t>(process);
}

void keepNewFilesPrivate() {
    usualMask = umask(S_IRWXG | S_IRWXO);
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
