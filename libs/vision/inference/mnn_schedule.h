#pragma once

#include <span>
#include <vector>

#include "vision/inference/engine_config.h"

/// An MNN configuration in MNN's own numbers. The engine that stands in for MNN computes on the processor in
/// single precision, whatever they ask for, and takes only the number of threads from them.
namespace vexa::util {

struct MNNSchedule {
    enum class Device { Cpu = 0, Metal, Cuda, OpenCL, Auto, NN, OpenGL, Vulkan, User0 };
    enum class Precision { Normal = 0, High = 1, Low = 2 };

    Device type = Device::Cpu;
    int numThread = 4;
    int mode = 4;
    Precision precision = Precision::Normal;
};

/// What several pipelines run on together. They have no threads of their own, and work on their caller's.
struct MNNRuntime {
    std::vector<MNNSchedule> schedules;
};

/// Gives all the configurations one new runtime, for the pipelines that are made from them. Returns 0.
int CreateSharedRuntime(std::span<MNNConfig* const> configs);

}  // namespace vexa::util
