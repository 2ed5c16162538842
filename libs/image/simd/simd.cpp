/*
 * Asks the processor once which instruction sets it has, logs them, and picks the widest vector
 * path from the kept answer.
 */
#include "image/simd/simd.h"

#include <utility>

#include "foundation/log.h"
#include "image/simd/vector_rows.h"
#include "platform/system/machine.h"

namespace qorm::simd_feature {
namespace {

platform::machine::InstructionSets probe() {
    const auto sets = platform::machine::instructionSets();
    const std::pair<const char*, bool> flags[] = {
        {"mmx", sets.mmx},     {"sse", sets.sse},     {"sse2", sets.sse2}, {"sse3", sets.sse3},
        {"sse41", sets.sse41}, {"sse42", sets.sse42}, {"avx", sets.avx},   {"avx2", sets.avx2}};
    for (const auto& [name, offered] : flags)
        LOG_I() << qelog::StringPrintf("QORM_SIMD_CHECK =====> %-8s:%d", name, offered);
    return sets;
}

const platform::machine::InstructionSets& capabilities() {
    // Initialised by the first call, even when several threads arrive together, so the probe and
    // its log lines happen once.
    static const auto sets = probe();
    return sets;
}

}  // namespace

bool CheckCpuCapability() {
    return capabilities().sse41;
}

const VectorRows* bestVectorRows() {
    // With null, VectorPath leaves whole rows to the plain loops.
    if (!CheckCpuCapability()) return nullptr;
    // The compiler's own test also asks whether the operating system saves the wide registers.
    return capabilities().avx2 && __builtin_cpu_supports("avx2") ? &kAvx2Rows : &kSse41Rows;
}

}  // namespace qorm::simd_feature
