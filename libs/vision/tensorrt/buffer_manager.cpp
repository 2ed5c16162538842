#include "vision/tensorrt/buffer_manager.h"

#include <algorithm>
#include <new>

#include "vision/common/status.h"
#include "vision/tensors/tensor.h"

namespace vexa::trt {
namespace {

/// Packed dimensions are filled up to whole groups.
std::size_t elementCount(const EngineTensor& tensor, Dims dims) {
    const int packed = tensor.vectorizedDimension;
    if (packed >= 0 && packed < std::ssize(dims) && dims[packed] > 0) {
        const int group = std::max(tensor.componentsPerElement, 1);
        dims[packed] = (dims[packed] + group - 1) / group * group;
    }
    return volumeOf(dims);
}

}  // namespace

std::size_t elementSize(DataType type) {
    switch (type) {
        case DataType::Float:
        case DataType::Int32:
            return 4;
        case DataType::Half:
            return 2;
        case DataType::Int8:
        case DataType::Bool:
            return 1;
    }
    return 0;
}

/// One tensor's memory on both sides.
class BufferManager::Buffer {
public:
    Buffer(Cuda& cuda, const EngineTensor& tensor)
        : cuda_(cuda), tensor_(tensor), device_(nullptr, {&cuda}) {}

    const EngineTensor& tensor() const { return tensor_; }
    void* host() const { return host_.get(); }
    void* device() const { return device_.get(); }
    std::size_t bytes() const { return bytes_; }
    bool hasMemory() const { return bytes_ <= capacity_; }

    int resize(std::size_t elements) {
        bytes_ = elements * elementSize(tensor_.type);
        if (hasMemory()) return status::kOk;
        device_.reset();  // The device may have room for the new size only without the old.
        host_.reset(new (std::nothrow) std::byte[bytes_]());
        device_.reset(cuda_.allocate(bytes_));
        capacity_ = host_ && device_ ? bytes_ : 0;
        return hasMemory() ? status::kOk : status::kAllocationFailed;
    }

    int copy(Cuda::Direction direction, Timing timing = Timing::Synchronous, Stream* stream = nullptr) const {
        if (!hasMemory()) return status::kCopyFailed;
        const bool toHost = direction == Cuda::Direction::DeviceToHost;
        void* const to = toHost ? host() : device();
        const void* const from = toHost ? device() : host();
        const bool copied = timing == Timing::Asynchronous
                                ? cuda_.copyAsync(to, from, bytes_, direction, stream)
                                : cuda_.copy(to, from, bytes_, direction);
        return copied ? status::kOk : status::kCopyFailed;
    }

private:
    struct Release {
        Cuda* cuda;
        void operator()(void* memory) const { cuda->release(memory); }
    };

    Cuda& cuda_;
    const EngineTensor& tensor_;
    std::size_t bytes_ = 0;
    std::size_t capacity_ = 0;
    std::unique_ptr<void, Release> device_;
    std::unique_ptr<std::byte[]> host_;
};

BufferManager::BufferManager(Cuda& cuda, std::shared_ptr<const Engine> engine, int batchSize,
                             const ExecutionContext* context)
    : cuda_(cuda), engine_(std::move(engine)) {
    for (const EngineTensor& tensor : engine_->tensors()) {
        const std::size_t elements = context ? elementCount(tensor, context->tensorShape(tensor.name))
                                             : elementCount(tensor, tensor.dims) * std::max(batchSize, 0);
        buffers_.emplace_back(cuda_, tensor).resize(elements);  // GetStatus tells of a failure.
    }
}

BufferManager::~BufferManager() = default;

int BufferManager::GetStatus() const {
    return std::ranges::all_of(buffers_, &Buffer::hasMemory) ? status::kOk : status::kAllocationFailed;
}

const BufferManager::Buffer* BufferManager::find(const std::string& name) const {
    const auto found =
        std::ranges::find_if(buffers_, [&](const Buffer& each) { return each.tensor().name == name; });
    return found == buffers_.end() ? nullptr : &*found;
}

int BufferManager::GetIndex(const std::string& name) const {
    const Buffer* buffer = find(name);
    return buffer ? static_cast<int>(buffer - buffers_.data()) : -1;
}

void* BufferManager::GetHostBuffer(const std::string& name) const {
    const Buffer* buffer = find(name);
    return buffer ? buffer->host() : nullptr;
}

void* BufferManager::GetDeviceBuffer(const std::string& name) const {
    const Buffer* buffer = find(name);
    return buffer ? buffer->device() : nullptr;
}

std::size_t BufferManager::byteSize(const std::string& name) const {
    const Buffer* buffer = find(name);
    return buffer && buffer->hasMemory() ? buffer->bytes() : 0;
}

std::vector<void*> BufferManager::GetDeviceBindings() const {
    std::vector<void*> bindings;
    for (const Buffer& buffer : buffers_)
        bindings.push_back(buffer.device());
    return bindings;
}

int BufferManager::CopyInputToDevice() {
    return MemcpyBuffers(Tensors::Inputs, Cuda::Direction::HostToDevice);
}

int BufferManager::CopyOutputToHost() {
    return MemcpyBuffers(Tensors::Outputs, Cuda::Direction::DeviceToHost);
}

int BufferManager::CopyInputToDevice(const std::string& name) {
    const Buffer* buffer = find(name);
    if (!buffer) return status::kUnknownInput;
    return buffer->tensor().isInput ? buffer->copy(Cuda::Direction::HostToDevice) : status::kOk;
}

int BufferManager::CopyOutputToHost(const std::string& name) {
    const Buffer* buffer = find(name);
    if (!buffer) return status::kUnknownOutput;
    return buffer->tensor().isInput ? status::kOk : buffer->copy(Cuda::Direction::DeviceToHost);
}

int BufferManager::CopyDeviceToDevice(const std::string& source, const std::string& destination) {
    const Buffer* from = find(source);
    const Buffer* to = find(destination);
    if (!from || !to) return from ? status::kUnknownInput : status::kUnknownOutput;
    if (from->bytes() != to->bytes()) return status::kSizeMismatch;
    const bool copied =
        from->hasMemory() && to->hasMemory() &&
        cuda_.copy(to->device(), from->device(), from->bytes(), Cuda::Direction::DeviceToDevice);
    return copied ? status::kOk : status::kCopyFailed;
}

int BufferManager::MemcpyBuffers(Tensors which, Cuda::Direction direction, Timing timing, Stream* stream) {
    for (const Buffer& buffer : buffers_) {
        if (buffer.tensor().isInput != (which == Tensors::Inputs)) continue;
        if (const int result = buffer.copy(direction, timing, stream)) return result;
    }
    return status::kOk;
}

int BufferManager::Resize(int index, const Dims& dims) {
    if (index < 0 || index >= std::ssize(buffers_)) return status::kAllocationFailed;
    Buffer& buffer = buffers_[index];
    return buffer.resize(elementCount(buffer.tensor(), dims));
}

}  // namespace vexa::trt
