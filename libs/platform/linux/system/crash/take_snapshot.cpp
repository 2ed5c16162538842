/*
 * Builds a picture of a crashed process from outside it: its threads with their registers and
 * stacks, its modules and its memory map. takeSnapshot starts a short-lived thread that attaches
 * to the other threads with ptrace, waits until they stop and then reads the memory through
 * ProcessMemory. The crashed thread isn't traced; its registers come from the DumpMessage. It
 * stays first in the list of threads, and the choice of the stack size rests on that. Annotations
 * are added last, to the first module.
 */
#include "platform/linux/system/crash/take_snapshot.h"

#include <algorithm>
#include <cstring>
#include <fstream>
#include <thread>

#include <sys/ptrace.h>
#include <sys/user.h>
#include <sys/utsname.h>
#include <sys/wait.h>

#include "platform/linux/system/crash/process_memory.h"
#include "platform/system/thread_name.h"

namespace fs = std::filesystem;

namespace platform::crash {
namespace {

using Clock = std::chrono::steady_clock;

constexpr std::uint64_t kCrashedStackBytes = 512 << 10;
constexpr std::uint64_t kOtherStackBytes = 64 << 10;
/// A thread that hangs in a driver doesn't stop at all.
constexpr std::chrono::seconds kTimeToStop{2};

Registers registersOf(const DumpMessage& message) {
    const gregset_t& saved = message.registers;
    // Not the order of gregset_t, so each value is picked by its index. It has to match the order
    // in which the other registersOf fills `general`.
    constexpr std::array kGeneral{REG_RAX, REG_RCX, REG_RDX, REG_RBX, REG_RSP, REG_RBP, REG_RSI, REG_RDI,
                                  REG_R8,  REG_R9,  REG_R10, REG_R11, REG_R12, REG_R13, REG_R14, REG_R15};
    Registers registers{.instructionPointer = static_cast<std::uint64_t>(saved[REG_RIP]),
                        .flags = static_cast<std::uint32_t>(saved[REG_EFL]),
                        .threadPointer = message.threadPointer};
    std::ranges::transform(kGeneral, registers.general.begin(), [&](int index) { return saved[index]; });
    return registers;
}

Registers registersOf(const user_regs_struct& r) {
    return {.general = {r.rax, r.rcx, r.rdx, r.rbx, r.rsp, r.rbp, r.rsi, r.rdi, r.r8, r.r9, r.r10, r.r11,
                        r.r12, r.r13, r.r14, r.r15},
            .instructionPointer = r.rip,
            .flags = static_cast<std::uint32_t>(r.eflags),
            .threadPointer = r.fs_base};
}

// The name stays empty when the thread has ended and its "comm" is gone.
ThreadSnapshot namedThread(const fs::path& folder, pid_t id, const Registers& registers) {
    ThreadSnapshot thread{.id = static_cast<std::uint32_t>(id), .registers = registers};
    std::ifstream name(folder / "task" / std::to_string(id) / "comm");
    std::getline(name, thread.name);
    return thread;
}

/// Tells all threads but one to stop, and returns those that could be told.
std::vector<pid_t> interruptThreads(const fs::path& folder, pid_t except) {
    std::vector<pid_t> threads;
    std::error_code error;
    // An error makes the loop end early; the threads found until then are still returned.
    for (fs::directory_iterator task(folder / "task", error); !error && task != end(task);
         task.increment(error)) {
        const pid_t id = std::stoi(task->path().filename());
        // PTRACE_SEIZE attaches without a stop, and PTRACE_INTERRUPT then asks for one. Neither
        // waits, so all threads are told before the first wait begins.
        if (id != except && ptrace(PTRACE_SEIZE, id, nullptr, nullptr) == 0 &&
            ptrace(PTRACE_INTERRUPT, id, nullptr, nullptr) == 0)
            threads.push_back(id);
    }
    return threads;
}

/// Nothing when the thread has ended, or hasn't stopped in time.
std::optional<Registers> registersWhenStopped(pid_t thread, Clock::time_point deadline) {
    int status = 0;
    // With WNOHANG, 0 means that there is no news yet. The id or an error ends the wait.
    while (waitpid(thread, &status, __WALL | WNOHANG) == 0 && Clock::now() < deadline)
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    user_regs_struct registers{};
    // Fails for a thread that still runs or is gone, so the time limit needs no check of its own.
    if (ptrace(PTRACE_GETREGS, thread, nullptr, &registers) != 0) return std::nullopt;
    return registersOf(registers);
}

/// The process's other threads stand still from here until the calling thread ends.
std::vector<ThreadSnapshot> stopAndReadThreads(const fs::path& folder, const DumpMessage& message) {
    std::vector threads{namedThread(folder, message.thread, registersOf(message))};
    // One deadline for all: ten threads that hang cost about 2 seconds together, not 20.
    const Clock::time_point deadline = Clock::now() + kTimeToStop;
    for (const pid_t id : interruptThreads(folder, message.thread)) {
        if (const auto registers = registersWhenStopped(id, deadline))
            threads.push_back(namedThread(folder, id, *registers));
    }
    return threads;
}

// A text that fills all 256 characters has no zero at its end, so the length is bounded by the
// field.
std::string textOf(const std::array<char, 256>& field) {
    return {field.data(), strnlen(field.data(), field.size())};
}

std::vector<ModuleSnapshot> programFirst(std::vector<ModuleSnapshot> modules, const fs::path& folder) {
    std::error_code ignored;
    const std::string program = fs::read_symlink(folder / "exe", ignored);
    // Stable, so that the other modules keep the order of their addresses.
    std::ranges::stable_partition(modules,
                                  [&](const ModuleSnapshot& module) { return module.file == program; });
    // Gives takeSnapshot a first module for the annotations even when no module could be read.
    if (modules.empty()) modules.push_back({.file = program});
    return modules;
}

std::string systemName() {
    utsname name{};
    uname(&name);
    return std::string(name.sysname) + ' ' + name.release + ' ' + name.machine;
}

}  // namespace

ProcessSnapshot takeSnapshot(pid_t process, const DumpMessage& message) {
    const fs::path folder = "/proc/" + std::to_string(process);
    ProcessSnapshot snapshot{.processId = static_cast<std::uint32_t>(process),
                             .exceptionCode = message.exceptionCode,
                             .exceptionDetail = message.exceptionDetail,
                             .exceptionAddress = message.exceptionAddress,
                             .systemName = systemName()};
    // The system lets go of all threads when the thread that traces them ends, also of those that never
    // stopped. No call does that.
    std::jthread([&] {
        nameThisThread("snapshot");
        // Has to come before the memory is read, so that the threads that stopped can't change
        // their stacks meanwhile.
        snapshot.threads = stopAndReadThreads(folder, message);
        const ProcessMemory memory(folder);
        for (ThreadSnapshot& thread : snapshot.threads)
            memory.readStack(thread,
                             &thread == snapshot.threads.data() ? kCrashedStackBytes : kOtherStackBytes);
        snapshot.modules = programFirst(memory.modules(), folder);
        snapshot.linuxMaps = memory.maps();
    }).join();
    // The thread has been joined, so what it wrote can be used without a lock. An entry whose key
    // starts with a zero is empty and is skipped.
    for (const AnnotationEntry& entry : message.annotations) {
        if (entry.key.front() != '\0')
            snapshot.modules.front().annotations.emplace(textOf(entry.key), textOf(entry.value));
    }
    return snapshot;
}

}  // namespace platform::crash
