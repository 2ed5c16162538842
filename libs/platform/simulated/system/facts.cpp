#include "platform/simulated/system/facts.h"

#include "platform/system/simulated_pc.h"

namespace platform {
namespace {

/// A desktop. What isn't here is the real machine's.
constexpr const char* kOrdinaryPc = R"({
    "cudaDevices": [{"name": "NVIDIA GeForce RTX 3060", "major": 8, "minor": 6}],
    "hasBattery": false
})";

}  // namespace

Json simulatedFact(const char* name) {
    if (!simulatedPcIsNamed()) return {};
    Json facts = Json::parse(kOrdinaryPc);
    const auto changes = readJson(simulatedPc() / "facts.json");
    if (changes && changes->is_object()) facts.update(*changes);
    return facts.value(name, Json());
}

}  // namespace platform
