#pragma once

#include <array>
#include <map>
#include <string>
#include <vector>

#include "support/scratch_pc.h"

/// The processes of this program on a test's PC.
[[nodiscard]] std::vector<int> processesOn(const ScratchPc& pc, const std::string& program);

/// What memory the product's programs have for themselves during a long run, in tenths of its time.
class MemoryDiary {
public:
    explicit MemoryDiary(const ScratchPc& pc) : pc_(pc) {}

    /// `moment` goes from 0 to 1.
    void note(double moment);
    void print() const;

private:
    static constexpr int kTenths = 10;
    struct Tenth {
        double megabytes = 0;
        int notes = 0;
        [[nodiscard]] double mean() const { return notes == 0 ? 0 : megabytes / notes; }
    };

    const ScratchPc& pc_;
    std::map<std::string, std::array<Tenth, kTenths>> programs_;
};
