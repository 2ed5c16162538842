/*
 * Samples from /proc how much memory the programs of one simulated PC have for themselves, and
 * averages it by tenths of a run. Each note() adds this process and the service's processes that
 * processesOn() finds; print() writes the means.
 */
#include "product/memory_diary.h"

#include <algorithm>
#include <cmath>
#include <iostream>

#include "foundation/files.h"
#include "foundation/number.h"

namespace fs = std::filesystem;

namespace {

double ownMegabytes(int process) {
    // For a process that has ended, nothing can be read and the result is 0.
    std::ifstream status("/proc/" + std::to_string(process) + "/status");
    const std::string wanted = "RssAnon:";
    for (std::string word; status >> word;) {
        double kilobytes = 0;
        if (word == wanted && status >> kilobytes) return kilobytes / 1024;
    }
    return 0;
}

}  // namespace

std::vector<int> processesOn(const ScratchPc& pc, const std::string& program) {
    std::vector<int> found;
    // Entries of environ end with a null byte. With it, a folder "pc1" doesn't match "pc10".
    const std::string home = "SIMULATED_PC=" + pc.pc().string() + '\0';
    for (const auto& entry : fs::directory_iterator("/proc")) {
        const auto number = text::number<int>(entry.path().filename().string());
        if (number && files::read(entry.path() / "comm") == program + '\n' &&
            files::read(entry.path() / "environ").value_or("").find(home) != std::string::npos)
            found.push_back(*number);
    }
    return found;
}

void MemoryDiary::note(double moment) {
    // A moment of 0.37 goes to tenth 3; 1.0 would give 10 and is held at 9.
    const int tenth = std::clamp(static_cast<int>(moment * kTenths), 0, kTenths - 1);
    const auto add = [&](const std::string& program, int process) {
        Tenth& sum = programs_[program][tenth];
        sum.megabytes += ownMegabytes(process);
        ++sum.notes;
    };
    add("desktop", getpid());
    for (const char* program : {"VcamService", "vcamhost"})
        for (const int process : processesOn(pc_, program))
            add(program, process);
}

void MemoryDiary::print() const {
    for (const auto& [program, tenths] : programs_) {
        std::cout << program << " (MB in each tenth of the time):";
        for (const Tenth& tenth : tenths)
            std::cout << ' ' << std::lround(tenth.mean());
        std::cout << std::endl;
    }
}
