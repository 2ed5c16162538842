#pragma once

#include <memory>
#include <span>
#include <string>

/// The settings of the three engines. A model's configuration holds one of each.
namespace vexa::util {

enum class OrtComputeDevice { Cpu = 0, Gpu = 1 };

struct OrtConfig {
    int gpu_id = -1;  ///< The adapter's index; negative takes the fastest.
    /// These two count where a graphics card is asked for and there.
    int intra_op_num_threads = 2;
    int inter_op_num_threads = 1;
    OrtComputeDevice compute_device = OrtComputeDevice::Gpu;
    /// With both, the optimised model is kept for the next start.
    std::string cache_name;
    std::string cache_dir;
    int cpu_num_threads = 0;  ///< Without a graphics card; 0 is one for each core.
};

enum class MNNForwardType { Auto = -1, Cpu = 0, OpenCL, OpenGL, Vulkan, Metal, User0, NN, Cuda };
enum class MNNPrecision { Normal = 0, Low = 1, High = 2 };

/// How MNN keeps and tunes its programs on a graphics card; bits that may be combined.
inline constexpr int kGpuNoTuning = 1;
inline constexpr int kGpuHeavyTuning = 2;
inline constexpr int kGpuWideTuning = 4;
inline constexpr int kGpuBufferMemory = 64;

/// What several pipelines run on together. They have no threads of their own, and work on their caller's.
struct MNNRuntime {};

/// The engine that stands in for MNN computes on the processor in single precision, whatever is asked for.
struct MNNConfig {
    MNNForwardType forward_type = MNNForwardType::Cpu;
    MNNPrecision precision = MNNPrecision::Normal;
    int num_threads = 4;
    int gpu_mode = kGpuNoTuning;
    std::shared_ptr<MNNRuntime> shared_runtime;  ///< See CreateSharedRuntime.
    std::string cache_file;                      ///< Used with OpenCL only.
};

/// Gives all the configurations one new runtime, for the pipelines that are made from them. Returns 0.
inline int CreateSharedRuntime(std::span<MNNConfig* const> configs) {
    const auto runtime = std::make_shared<MNNRuntime>();
    for (MNNConfig* config : configs)
        config->shared_runtime = runtime;
    return 0;
}

}  // namespace vexa::util

namespace vexa::trt {

struct TensorRTConfig {
    int batch_size = 1;
    int dla_core = -1;               ///< Negative: none.
    bool use_fp16 = false;           ///< The engine's inputs are in half precision.
    bool engine_path_given = false;  ///< The model's path names a built engine.
    bool dynamic_shape = false;      ///< Images may come in any size.
    std::string cache_dir;           ///< For built engines; empty: the model's folder.
};

}  // namespace vexa::trt
