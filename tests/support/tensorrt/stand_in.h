#pragma once

#include <limits>
#include <set>
#include <string>

#include "vision/tensorrt/tensorrt_api.h"

/// TensorRT and CUDA on the processor. An ONNX model runs on the real engine, with device memory that is
/// apart from the host's.
namespace stand_in {

/// A model of this content has the input "in" and the output "out", floats of any shape, and doubles them.
inline constexpr const char* kDoubler = "doubler";

/// What a test asks of the stand-in, and what it has seen.
struct State {
    std::set<std::string> failing;  ///< Calls by their names in tensorrt_api.h.
    std::size_t deviceBytes = std::numeric_limits<std::size_t>::max();
    int dlaCores = 0;

    int builds = 0;
    int allocations = 0;
    std::size_t allocatedBytes = 0;
    std::set<int> flags;
    bool runtimeCacheRestored = false;
};
inline State state;

vexa::trt::Builder* createBuilder();
vexa::trt::Runtime* createRuntime();
vexa::trt::Parser* createParser(vexa::trt::NetworkDefinition& network);
vexa::trt::Cuda* cuda();

}  // namespace stand_in
