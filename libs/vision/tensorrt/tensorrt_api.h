#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

/// What the pipeline needs of TensorRT and CUDA, in our own words. Two libraries beside the program give it
/// through the entry points at the end of this file. A call that makes something gives null, or no bytes,
/// when it fails; none throws.
namespace vexa::trt {

using Dims = std::vector<std::int64_t>;  ///< An extent that is still open is -1.
using Bytes = std::vector<std::uint8_t>;

enum class DataType { Float = 0, Half = 1, Int8 = 2, Int32 = 3, Bool = 4 };

class Interface {
public:
    virtual ~Interface() = default;
};

class ILogger : public Interface {
public:
    enum class Severity { InternalError = 0, Error, Warning, Info, Verbose };
    virtual void log(Severity severity, const char* message) = 0;
};

/// Null stands for the default stream.
class Stream : public Interface {};

class Cuda : public Interface {
public:
    enum class Direction { HostToDevice = 1, DeviceToHost = 2, DeviceToDevice = 3 };

    virtual void* allocate(std::size_t bytes) = 0;
    virtual void release(void* memory) = 0;
    virtual bool copy(void* to, const void* from, std::size_t bytes, Direction direction) = 0;
    virtual bool copyAsync(void* to, const void* from, std::size_t bytes, Direction direction,
                           Stream* stream) = 0;
    virtual std::unique_ptr<Stream> createNonBlockingStream() = 0;
};

class Profiler : public Interface {
public:
    virtual void reportLayerTime(const char* layer, float milliseconds) = 0;
};

/// The kernels that an engine has compiled for this graphics card.
class RuntimeCache : public Interface {
public:
    virtual Bytes serialize() const = 0;
    virtual bool deserialize(std::span<const std::uint8_t> bytes) = 0;
};

class ExecutionContext : public Interface {
public:
    virtual const RuntimeCache& runtimeCache() const = 0;
    virtual int profileIndex() const = 0;
    virtual bool selectProfile(int index, Stream* stream) = 0;
    virtual bool setInputShape(const std::string& name, const Dims& dims) = 0;
    virtual bool allInputDimensionsSpecified() const = 0;
    virtual Dims tensorShape(const std::string& name) const = 0;
    virtual void setProfiler(Profiler& profiler) = 0;
    /// Takes device memory for each of the engine's tensors, and returns when the run is over.
    virtual bool execute(std::span<void* const> bindings) = 0;
};

struct EngineTensor {
    std::string name;
    bool isInput = false;
    DataType type = DataType::Float;
    Dims dims;
    /// A dimension whose elements are packed in groups of `componentsPerElement`, or -1.
    int vectorizedDimension = -1;
    int componentsPerElement = 1;
};

/// A network that was built for this graphics card. It must end before its runtime, and after its contexts.
class Engine : public Interface {
public:
    /// Inputs and outputs. A tensor's place here is its index.
    virtual std::span<const EngineTensor> tensors() const = 0;
    virtual Bytes serialize() const = 0;
    virtual std::unique_ptr<RuntimeCache> createRuntimeCache() = 0;
    /// The context allocates all its memory at once.
    virtual std::unique_ptr<ExecutionContext> createContext(std::unique_ptr<RuntimeCache> cache) = 0;
};

class Runtime : public Interface {
public:
    virtual void setDlaCore(int core) = 0;
    virtual std::unique_ptr<Engine> deserialize(std::span<const std::uint8_t> bytes) = 0;
};

class NetworkTensor : public Interface {
public:
    virtual std::string name() const = 0;
    virtual void rename(const std::string& name) = 0;
};

class NetworkDefinition : public Interface {
public:
    virtual int layerCount() const = 0;
    virtual std::vector<NetworkTensor*> outputs() = 0;
    virtual void unmarkOutput(NetworkTensor& output) = 0;
};

/// Fills the network for which it was made from an ONNX model.
class Parser : public Interface {
public:
    virtual bool parse(std::span<const std::uint8_t> model) = 0;
    virtual bool parseFile(const std::string& path, int verbosity) = 0;
};

/// The shapes between which an input may change.
class OptimizationProfile : public Interface {
public:
    enum class Bound { Minimum, Optimum, Maximum };
    virtual bool setDimensions(const std::string& input, Bound bound, const Dims& dims) = 0;
    virtual bool isValid() const = 0;
};

class BuilderConfig : public Interface {
public:
    enum Flag { Fp16 = 0, Int8 = 1, GpuFallback = 3 };

    /// The profile's index, or -1.
    virtual int addProfile(const OptimizationProfile& profile) = 0;
    virtual void setProfileStream(Stream& stream) = 0;
    virtual void setWorkspaceLimit(std::size_t bytes) = 0;
    virtual void setFlag(int flag) = 0;
    virtual bool hasFlag(int flag) const = 0;
    virtual void buildForCurrentGpuOnly() = 0;
    /// Makes that core of the deep learning accelerator the default device.
    virtual void useDlaCore(int core) = 0;
};

class Builder : public Interface {
public:
    virtual std::unique_ptr<NetworkDefinition> createNetwork(std::uint32_t flags) = 0;
    virtual std::unique_ptr<BuilderConfig> createConfig() = 0;
    virtual std::unique_ptr<OptimizationProfile> createProfile() = 0;
    virtual int dlaCoreCount() const = 0;
    virtual Bytes buildSerialized(NetworkDefinition& network, BuilderConfig& config) = 0;
};

/// The caller owns what the first three return.
using CreateInferBuilderEntry = Builder*(ILogger& logger);
using CreateInferRuntimeEntry = Runtime*(ILogger& logger);
using CreateParserEntry = Parser*(NetworkDefinition& network, ILogger& logger);
/// Only a library that was written against this header has this entry point, so no other is ever called.
using CudaEntry = Cuda*();

}  // namespace vexa::trt
