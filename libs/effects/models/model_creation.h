#pragma once

#include <filesystem>
#include <memory>
#include <string>

#include "effects/blur/depth/depth_anything_context.h"
#include "vision/hands/hand_networks.h"
#include "vision/matting/rvm_context.h"

/// The models of the effects, made in one way for the service that uses them and the setup program that warms
/// their caches. They take I420 frames unless the choice says otherwise.
namespace vexa {

inline constexpr const char* kCpuLandscapeMatting = "4eadeda7";
inline constexpr const char* kCpuPortraitMatting = "2df8ffa1";
inline constexpr const char* kGpuLandscapeMatting = "db991139";
inline constexpr const char* kGpuPortraitMatting = "0ab28862";
inline constexpr const char* kDepthModeMatting = "1f06617c";
inline constexpr const char* kDepthModel = "325f4edd";

inline constexpr int kGpuModeHeavy = util::kGpuHeavyTuning;
inline constexpr int kGpuModeBufferHeavy = util::kGpuBufferMemory | util::kGpuHeavyTuning;
inline constexpr int kGpuModeBufferWide = util::kGpuBufferMemory | util::kGpuWideTuning;

enum class ComputeDevice { Cpu = 0, Gpu = 1 };

struct ModelChoice {
    std::string version;
    EngineType engine = EngineType::MNN;
    ComputeDevice device = ComputeDevice::Gpu;
    int gpuMode = kGpuModeBufferWide;
    ImageFormat format = ImageFormat::I420;
};

/// The model's file for its engine, beside the program.
[[nodiscard]] std::filesystem::path modelPath(const ModelChoice& choice);

/// For the log: "debug version: 4eadeda7, engine type: 1, aspect ratio type: 1, compute device: 0,
/// mnn_precision: 0". The device is the one that computes, not the one that was asked for.
[[nodiscard]] std::string settingsLine(const ModelChoice& choice);

/// A context that is ready, or null after the log has been told why not. Neither throws.
[[nodiscard]] std::shared_ptr<rvm::RvmContext> CreateRvmContext(const ModelChoice& choice);
[[nodiscard]] std::shared_ptr<depth_anything::DepthAnythingContext> CreateDepthContext(
    const ModelChoice& choice);

/// The networks that find hands: null after a line in the log. They run on the processor.
[[nodiscard]] std::unique_ptr<hands::Networks> CreateHandNetworks();

}  // namespace vexa
