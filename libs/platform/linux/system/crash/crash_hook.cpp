/*
 * Writes a small text file when the process crashes, with the signal, the program and the calls of
 * the failed thread. `writeDumpOnCrash` prepares the file's path and the program's name in fixed
 * buffers and then registers `writeDump`, which runs inside the signal handler. The file itself is
 * created only at the crash.
 */
#include "platform/system/crash_hook.h"

#include <array>
#include <cstdio>
#include <cstring>
#include <string>

#include <execinfo.h>
#include <fcntl.h>
#include <sys/random.h>
#include <unistd.h>

#include "platform/linux/system/crash/faults.h"
#include "platform/system/process.h"

namespace platform {
namespace {

/// All that the handler uses is ready before: in a process that has failed, no memory can be had.
std::array<char, 4096> dumpFile;
std::array<char, 512> program;

std::string newUuid() {
    std::array<unsigned char, 16> bytes{};
    [[maybe_unused]] const auto filled = getrandom(bytes.data(), bytes.size(), 0);
    // Marks a random UUID, version 4: a byte 0xAB becomes 0x4B here, and 0xFF becomes 0xBF in the
    // next line.
    bytes[6] = static_cast<unsigned char>((bytes[6] & 0x0F) | 0x40);
    bytes[8] = static_cast<unsigned char>((bytes[8] & 0x3F) | 0x80);
    std::string text;
    for (std::size_t i = 0; i < bytes.size(); ++i) {
        if (i == 4 || i == 6 || i == 8 || i == 10) text += '-';
        text += "0123456789abcdef"[bytes[i] >> 4];
        text += "0123456789abcdef"[bytes[i] & 15];
    }
    return text;
}

void writeText(int file, const char* text) {
    [[maybe_unused]] const auto written = write(file, text, strlen(text));
}

void writeDump(const siginfo_t& fault, const ucontext_t&) {
    const int file = open(dumpFile.data(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0600);
    if (file < 0) {
        writeText(STDERR_FILENO, "Failed to create dump file.\n");
    } else {
        std::array<char, 256> line;
        std::snprintf(line.data(), line.size(), "signal %d (%s) at %p, process %d, thread %d, program ",
                      fault.si_signo, sigabbrev_np(fault.si_signo), fault.si_addr, getpid(), gettid());
        writeText(file, line.data());
        // Written apart from the line, whose buffer of 256 characters could cut a long path.
        writeText(file, program.data());
        writeText(file, "\n");
        std::array<void*, 64> calls;
        // Writes straight to the file, whereas `backtrace_symbols` would allocate its result.
        backtrace_symbols_fd(calls.data(), backtrace(calls.data(), static_cast<int>(calls.size())), file);
        close(file);
    }
}

}  // namespace

void writeDumpOnCrash(const std::filesystem::path& folder, const char* prefix) {
    const std::string path = (folder / (prefix + ("_" + newUuid()) + ".dmp")).string();
    std::snprintf(dumpFile.data(), dumpFile.size(), "%s", path.c_str());
    std::snprintf(program.data(), program.size(), "%s", ownProgramFile().c_str());
    // Done now because loading takes memory, which the handler must not do.
    void* call = nullptr;
    backtrace(&call, 1);  // The first one loads a library.
    // Comes last, since a fault may call `writeDump` at once and it reads both buffers.
    catchFaults(writeDump);
}

}  // namespace platform
