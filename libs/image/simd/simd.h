#pragma once

namespace qorm {
struct VectorRows;
}

namespace qorm::simd_feature {

/// Whether the processor can run the vector path of the colour conversions, which needs SSE4.1. The first
/// call asks the processor and logs what it offers.
[[nodiscard]] bool CheckCpuCapability();

/// The widest vector path that may be used; null when the answer above is false.
[[nodiscard]] const VectorRows* bestVectorRows();

}  // namespace qorm::simd_feature
