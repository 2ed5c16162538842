#pragma once

#include <functional>
#include <memory>
#include <string>

#include "vision/inference/engine_config.h"
#include "vision/inference/model_description.h"
#include "vision/tensorrt/tensorrt_wrapper.h"

namespace vexa::trt {

/// An engine that is ready to run, and all that must live as long as it does. The order of the members is
/// the one that TensorRT asks for at their end.
struct LoadedEngine {
    std::unique_ptr<Parser> parser;
    std::unique_ptr<Stream> profileStream;  ///< Only after a build with dynamic shapes.
    std::unique_ptr<Runtime> runtime;
    std::shared_ptr<Engine> engine;
    std::unique_ptr<ExecutionContext> context;
    int profileIndex = 0;
};

/// Gets a model's engine: from the two cache files, or by building it, which is slow and writes them.
class EngineLoader {
public:
    /// All arguments must outlive the loader. `description` is needed for dynamic shapes only.
    EngineLoader(const TensorRTWrapper& wrapper, Logger& logger, const TensorRTConfig& config,
                 const util::ModelDescription* description, LoadedEngine& result);

    /// Fills an empty network, and returns a status.
    using Construct = std::function<int(NetworkDefinition&)>;
    /// With 0 the result has an engine and a context. `construct` is called only when an engine is built.
    [[nodiscard]] int load(const std::string& modelPath, const Construct& construct);
    /// Fills the network from the model's file.
    [[nodiscard]] int ConstructNetworkFromParser(NetworkDefinition& network, const std::string& modelPath);

private:
    std::string enginePathOf(const std::string& modelPath) const;
    bool deserialize(const Bytes& engine, int dlaCore);
    int createContext(const Bytes* savedCache);

    bool LoadEngine(const std::string& enginePath);
    int LoadRuntimeCache(const std::string& enginePath);
    bool SaveEngine(const std::string& enginePath) const;
    bool SaveRuntime(const std::string& enginePath) const;

    int BuildEngineFromOnnx(const std::string& modelPath, const Construct& construct);
    int configure(Builder& builder, BuilderConfig& settings);
    int addProfile(Builder& builder, BuilderConfig& settings);
    int EnableDLA(const Builder& builder, BuilderConfig& settings) const;

    const TensorRTWrapper& wrapper_;
    Logger& logger_;
    const TensorRTConfig& config_;
    const util::ModelDescription* description_;
    LoadedEngine& result_;
};

}  // namespace vexa::trt
