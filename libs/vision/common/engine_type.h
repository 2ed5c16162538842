#pragma once

#include <cstdint>

namespace vexa {

/// What runs a network. CoreML stands in the model tables only.
enum class EngineType : std::int32_t { CoreML = 0, MNN = 1, TensorRT = 2, OnnxRuntime = 5 };

}  // namespace vexa
