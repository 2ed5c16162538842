#include "fuzz/support/fuzzer.h"

#include <array>
#include <cstdint>
#include <filesystem>
#include <fstream>

#include "foundation/log.h"
#include "foundation/log_mute.h"

namespace {

/// How often each place of the readers was passed since the fuzzer last looked.
std::array<std::uint8_t, 1 << 16> passes;

}  // namespace

extern "C" {

// NOLINTBEGIN(bugprone-reserved-identifier): the names are given.

void __sanitizer_cov_8bit_counters_init(std::uint8_t* begin, std::uint8_t* end);

/// GCC calls it at each branch. libFuzzer ignores these calls, but counts what it finds in a table.
void __sanitizer_cov_trace_pc() {
    const auto place = reinterpret_cast<std::uintptr_t>(__builtin_return_address(0));
    ++passes[(place ^ place >> 16) % passes.size()];
}

void __sanitizer_cov_trace_cmpf(float, float) {}
void __sanitizer_cov_trace_cmpd(double, double) {}

// NOLINTEND(bugprone-reserved-identifier)

/// Adds the samples to the corpus, which is the first folder on the command line.
int LLVMFuzzerInitialize(int* count, char*** arguments) {
    __sanitizer_cov_8bit_counters_init(passes.data(), passes.data() + passes.size());
    qelog::SetLowestLevel(qelog::Level::Error);
    const auto all = samples();
    for (int i = 1; i < *count; ++i) {
        const std::filesystem::path corpus = (*arguments)[i];
        if (!std::filesystem::is_directory(corpus)) continue;
        for (std::size_t sample = 0; sample < all.size(); ++sample)
            std::ofstream(corpus / ("sample" + std::to_string(sample)), std::ios::binary) << all[sample];
        break;
    }
    qelog::MuteThread(true);
    tryInput({});  // Some readers need more time for their first input than any other may take.
    return 0;
}

int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    tryInput({reinterpret_cast<const char*>(data), size});
    return 0;
}

}  // extern "C"
