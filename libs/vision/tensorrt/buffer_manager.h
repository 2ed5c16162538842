#pragma once

#include <memory>
#include <span>
#include <string>
#include <vector>

#include "vision/tensorrt/tensorrt_api.h"

namespace vexa::trt {

/// 0 for a type that the pipeline doesn't know.
[[nodiscard]] std::size_t elementSize(DataType type);

/// Memory on the host and on the device for each tensor of an engine, and the copies between them. A copy
/// returns 0, 113 when it fails, or 7 or 8 for an input or output that the engine doesn't have.
class BufferManager {
public:
    /// The shapes are the context's if there is one, else `batchSize` times the engine's.
    BufferManager(Cuda& cuda, std::shared_ptr<const Engine> engine, int batchSize,
                  const ExecutionContext* context = nullptr);
    ~BufferManager();

    /// 111 while a tensor lacks the memory that it needs, else 0.
    [[nodiscard]] int GetStatus() const;

    /// -1 for a name that the engine doesn't have; its buffers are null and hold 0 bytes.
    [[nodiscard]] int GetIndex(const std::string& name) const;
    [[nodiscard]] void* GetHostBuffer(const std::string& name) const;
    [[nodiscard]] void* GetDeviceBuffer(const std::string& name) const;
    [[nodiscard]] std::size_t byteSize(const std::string& name) const;
    /// Device memory in the order of the indices.
    [[nodiscard]] std::vector<void*> GetDeviceBindings() const;

    [[nodiscard]] int CopyInputToDevice();
    [[nodiscard]] int CopyOutputToHost();
    /// A tensor of the other direction is left alone.
    [[nodiscard]] int CopyInputToDevice(const std::string& name);
    [[nodiscard]] int CopyOutputToHost(const std::string& name);
    /// 109 for tensors of different sizes.
    [[nodiscard]] int CopyDeviceToDevice(const std::string& source, const std::string& destination);

    enum class Tensors { Inputs, Outputs };
    enum class Timing { Synchronous, Asynchronous };
    /// `direction` is to the device or to the host.
    [[nodiscard]] int MemcpyBuffers(Tensors which, Cuda::Direction direction,
                                    Timing timing = Timing::Synchronous, Stream* stream = nullptr);

    /// Gives a tensor another shape. Its memory only ever grows. Returns 0 or 111.
    [[nodiscard]] int Resize(int index, const Dims& dims);

private:
    class Buffer;
    const Buffer* find(const std::string& name) const;

    Cuda& cuda_;
    std::shared_ptr<const Engine> engine_;
    std::vector<Buffer> buffers_;
};

}  // namespace vexa::trt
