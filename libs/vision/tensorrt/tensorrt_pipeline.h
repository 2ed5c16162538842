#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>

#include <opencv2/core/mat.hpp>

#include "vision/inference/pipeline.h"
#include "vision/models/model_watch_dog.h"
#include "vision/tensorrt/buffer_manager.h"
#include "vision/tensorrt/engine_loader.h"

namespace vexa::trt {

struct TensorInfo {
    std::string name;
    Dims dims;  ///< As the description has them, or the engine for a tensor that isn't described.
    int index = 0;
    DataType type = DataType::Float;
};

/// An output's memory, which the next execution overwrites.
struct TensorBuffer {
    const void* data = nullptr;
    Dims dims;
    DataType type = DataType::Float;
};

/// Engine type 2. It loads nothing before `Build`, and has no tensors unless that succeeded. An unknown input
/// gives 7, an unknown output 8, an image of the wrong size or precision 109. Nothing is thrown.
class TensorRTPipeline : public util::Pipeline {
public:
    TensorRTPipeline(std::string modelPath, std::shared_ptr<const util::ModelDescription> description,
                     TensorRTConfig config);

    /// Anything but 0 means that this engine is not to be had; 107 that its libraries are missing.
    [[nodiscard]] int Build();

    /// Fills an input on the host from an image of floats. With dynamic shapes the input takes its size.
    [[nodiscard]] int SetInputTensorData(const cv::Mat& image, const std::string& inputName);
    /// The same for one image of the input's batch, and copies the input to the device.
    [[nodiscard]] int UploadInputTensorData(const cv::Mat& image, const std::string& inputName);
    /// Also gives the outputs the shapes that follow from it.
    [[nodiscard]] int SetInputShape(const Dims& dims, const std::string& inputName);

    int RunSession() override { return Execute(); }
    /// Copies all inputs to the device, runs, and copies all outputs to the host.
    [[nodiscard]] int Execute();
    /// Copies only these two; the other tensors stay on the device.
    [[nodiscard]] int ExecuteSingle(const std::string& inputName, const std::string& outputName);
    /// From an output to an input, without leaving the device. Any other names give 7.
    [[nodiscard]] int CopyDeviceTensor(const std::string& outputName, const std::string& inputName);

    [[nodiscard]] int GetOutputTensorData(const std::string& outputName, TensorBuffer& view) const;
    [[nodiscard]] int GetOutputDeviceData(const std::string& outputName, TensorBuffer& view) const;
    [[nodiscard]] const std::map<std::string, TensorInfo>& GetInputTensors() const { return inputs_; }
    [[nodiscard]] const std::map<std::string, TensorInfo>& GetOutputTensors() const { return outputs_; }

    /// After `Build`. The profiler must outlive the pipeline.
    void SetProfiler(Profiler& profiler);
    void SetLogLevel(ILogger::Severity threshold) { logger_.threshold = threshold; }

    /// Takes an output away from a network and renames it "old_" and its name. Null when there is none.
    static NetworkTensor* UnmarkOutput(NetworkDefinition& network, const std::string& outputName);

protected:
    /// A model's own pipeline may step in here: before all else in `Build`, and where the network is read
    /// from the model, for instance to change its outputs afterwards. Anything but 0 ends the build.
    [[nodiscard]] virtual int PrepareBuild();
    [[nodiscard]] virtual int ConstructNetwork(NetworkDefinition& network);

private:
    enum class Extent { WholeBatch, OneImage };

    void unload();
    EngineLoader loader();
    int loadEngine();
    int describeTensors();
    int fillInput(const cv::Mat& image, const std::string& inputName, Extent extent);
    int resize(TensorInfo& tensor, Dims dims);
    int run();
    int viewOutput(const std::string& outputName, void* (BufferManager::*memory)(const std::string&) const,
                   TensorBuffer& view) const;

    std::string modelPath_;
    std::shared_ptr<const util::ModelDescription> description_;
    TensorRTConfig config_;
    Logger logger_{ILogger::Severity::Warning};
    std::map<std::string, TensorInfo> inputs_;
    std::map<std::string, TensorInfo> outputs_;
    std::optional<TensorRTWrapper> wrapper_;  ///< Keeps the libraries loaded for all below.
    std::optional<LoadedEngine> loaded_;
    std::optional<BufferManager> buffers_;
    util::ModelWatchDog::Registration registration_;
};

}  // namespace vexa::trt
