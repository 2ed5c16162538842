/*
 * Plays TensorRT and CUDA on the processor, so that the pipeline can be tested without a graphics
 * card. The builder hands out a network definition, the parser stores the model's bytes in it, and
 * building returns those same bytes as the serialized engine. The runtime makes an engine of them
 * whose contexts run the model with engine::Network. Device memory is ordinary memory entered in a
 * table. The shared state sets limits and names the calls that shall fail, and it collects what
 * the tests count.
 */
#include <algorithm>
#include <cstring>
#include <map>

#include "support/tensorrt/stand_in.h"
#include "vision/engine/network.h"
#include "vision/models/file_loader.h"

using namespace vexa;
using namespace vexa::trt;

namespace stand_in {
namespace {

using ByteSpan = std::span<const std::uint8_t>;

bool works(const char* call) {
    return !state.failing.contains(call);
}

// Creates the object unless the call is listed in state.failing. Then the caller gets null, as
// from a library that refuses.
template <class Object, class... Arguments>
std::unique_ptr<Object> make(const char* call, Arguments&&... arguments) {
    return works(call) ? std::make_unique<Object>(std::forward<Arguments>(arguments)...) : nullptr;
}

class HostCuda : public Cuda {
public:
    void* allocate(std::size_t bytes) override {
        // Checked before anything is counted, so a refused request leaves the totals as they were.
        if (state.allocatedBytes + bytes > state.deviceBytes) return nullptr;
        state.allocatedBytes += bytes;
        ++state.allocations;
        Bytes block(bytes,
                    0x7F);  // Fresh device memory holds anything; these are no numbers in half precision.
        void* const memory = block.data();
        // Moving the vector keeps its buffer, so the address taken above stays valid and serves as
        // the key.
        blocks_[memory] = std::move(block);
        return memory;
    }
    void release(void* memory) override {
        state.allocatedBytes -= blocks_.at(memory).size();
        blocks_.erase(memory);
    }
    bool copy(void* to, const void* from, std::size_t bytes, Direction direction) override {
        // Each pointer must be on the side the direction says: for HostToDevice the target is a
        // known block and the source is not. A device block counts only by its start address and
        // only if it has room for all the bytes, so a copy past its end is refused too.
        const bool fits = holds(to, bytes) == (direction != Direction::DeviceToHost) &&
                          holds(from, bytes) == (direction != Direction::HostToDevice);
        return fits && works("copy") && std::memcpy(to, from, bytes);
    }
    bool copyAsync(void* to, const void* from, std::size_t bytes, Direction direction, Stream*) override {
        // The copy is complete on return, so there is nothing left for a stream to wait for.
        return copy(to, from, bytes, direction);
    }
    std::unique_ptr<Stream> createNonBlockingStream() override {
        return make<Stream>("createNonBlockingStream");
    }

private:
    bool holds(const void* memory, std::size_t bytes) const {
        return blocks_.contains(memory) && bytes <= blocks_.at(memory).size();
    }
    std::map<const void*, Bytes> blocks_;
};

class Cache : public RuntimeCache {
public:
    Bytes serialize() const override { return works("serialize") ? kernels_ : Bytes(); }
    bool deserialize(ByteSpan bytes) override {
        // Stores the result of the comparison as well as returning it, so that a test can see
        // whether a pipeline brought back the right cache.
        return state.runtimeCacheRestored = std::ranges::equal(bytes, kernels_);
    }

private:
    Bytes kernels_ = {1, 2, 3};
};

/// Without a network it is the doubler's.
class Context : public ExecutionContext {
public:
    Context(engine::Network* network, std::unique_ptr<RuntimeCache> cache)
        : network_(network), cache_(std::move(cache)) {}

    const RuntimeCache& runtimeCache() const override { return *cache_; }
    int profileIndex() const override { return 0; }
    bool selectProfile(int index, Stream*) override { return index == 0 && works("selectProfile"); }
    bool setInputShape(const std::string&, const Dims& dims) override {
        // The limit comes from the profile. A refused shape leaves the earlier one in force. The
        // dimensions must not be empty, since there is no largest of none.
        if (std::ranges::max(dims) > largestSide) return false;
        shape_ = dims;
        return true;
    }
    bool allInputDimensionsSpecified() const override { return !shape_.empty(); }
    Dims tensorShape(const std::string&) const override { return shape_; }
    void setProfiler(Profiler&) override {}

    bool execute(std::span<void* const> bindings) override {
        if (!works("execute")) return false;
        // The bindings are the inputs and then the outputs, in the order of the engine's
        // tensors(). One iterator goes through both loops, so neither may skip a tensor.
        auto binding = bindings.begin();
        if (!network_) {
            const std::span in(static_cast<float*>(bindings[0]), volumeOf(shape_));
            std::ranges::transform(in, static_cast<float*>(bindings[1]),
                                   [](float value) { return 2 * value; });
            return true;
        }
        for (const Tensor& input : network_->inputs())
            std::memcpy(input.memory.data(), *binding++, input.memory.size());
        network_->run();
        for (const Tensor& output : network_->outputs())
            std::memcpy(*binding++, output.memory.data(), output.memory.size());
        return true;
    }

    /// As the last profile had it.
    static inline std::int64_t largestSide = 0;

private:
    // Owned by the engine, which therefore has to outlive its contexts. Null selects the doubling
    // branch of execute.
    engine::Network* network_;
    std::unique_ptr<RuntimeCache> cache_;
    Dims shape_;
};

class BuiltEngine : public Engine {
public:
    /// Throws for what is no model.
    explicit BuiltEngine(ByteSpan model) : model_(model.begin(), model.end()) {
        // The doubler is known by its bytes alone and gets no network. Its height and width of -1
        // are left open until a context is given a shape.
        if (std::ranges::equal(model, std::string_view(kDoubler))) {
            tensors_ = {{.name = "in", .isInput = true, .dims = {1, 3, -1, -1}},
                        {.name = "out", .dims = {1, 3, -1, -1}}};
            return;
        }
        network_ = std::make_unique<engine::Network>(model, engine::Options{.threads = 1});
        for (const Tensor& input : network_->inputs())
            tensors_.push_back({input.name, true, typeOf(input), input.shape});
        for (const Tensor& output : network_->outputs())
            tensors_.push_back({output.name, false, typeOf(output), output.shape});
    }

    std::span<const EngineTensor> tensors() const override { return tensors_; }
    Bytes serialize() const override { return model_; }
    std::unique_ptr<RuntimeCache> createRuntimeCache() override { return std::make_unique<Cache>(); }
    std::unique_ptr<ExecutionContext> createContext(std::unique_ptr<RuntimeCache> cache) override {
        return make<Context>("createContext", network_.get(), std::move(cache));
    }

private:
    static DataType typeOf(const Tensor& tensor) {
        return tensor.type == ElementType::Half ? DataType::Half : DataType::Float;
    }

    Bytes model_;
    std::unique_ptr<engine::Network> network_;
    std::vector<EngineTensor> tensors_;
};

class HostRuntime : public Runtime {
public:
    void setDlaCore(int) override {}
    // The try block spans the whole function: bytes that BuiltEngine can't read end in null
    // instead of an exception.
    std::unique_ptr<Engine> deserialize(ByteSpan bytes) override try {
        return make<BuiltEngine>("deserialize", bytes);
    } catch (const std::exception&) {
        return nullptr;
    }
};

struct Output : NetworkTensor {
    std::string name() const override { return text; }
    void rename(const std::string& name) override { text = name; }

    std::string text = "sum";
};

struct Definition : NetworkDefinition {
    int layerCount() const override { return model.empty() ? 0 : 1; }
    std::vector<NetworkTensor*> outputs() override { return marked; }
    // Takes only the pointer off the list. The tensor belongs to the definition, so its name can
    // still be read afterwards.
    void unmarkOutput(NetworkTensor& tensor) override { std::erase(marked, &tensor); }

    Bytes model;
    Output output;
    std::vector<NetworkTensor*> marked = {&output};
};

class ModelParser : public Parser {
public:
    // The cast is unchecked, so the definition must come from HostBuilder.
    explicit ModelParser(NetworkDefinition& network) : network_(static_cast<Definition&>(network)) {}
    bool parse(ByteSpan model) override {
        network_.model.assign(model.begin(), model.end());
        return works("parse");
    }
    bool parseFile(const std::string& path, int) override {
        // An unreadable file becomes an empty model, for which layerCount() gives 0 although parse
        // itself succeeds.
        return parse(FileLoader(path).read().value_or(Bytes()));
    }

private:
    Definition& network_;
};

struct Profile : OptimizationProfile {
    bool setDimensions(const std::string&, Bound bound, const Dims& dims) override {
        // Kept in a static because the profile is filled before a context exists. Only the last
        // dimension counts, and the latest call wins.
        if (bound == Bound::Maximum) Context::largestSide = dims.back();
        return works("setDimensions");
    }
    bool isValid() const override { return works("isValid"); }
};

struct Settings : BuilderConfig {
    int addProfile(const OptimizationProfile&) override { return works("addProfile") ? 0 : -1; }
    void setProfileStream(Stream&) override {}
    void setWorkspaceLimit(std::size_t) override {}
    // The flags go into the shared state and not into this object, so they gather over several
    // builds until the state is reset.
    void setFlag(int flag) override { state.flags.insert(flag); }
    bool hasFlag(int flag) const override { return state.flags.contains(flag); }
    void buildForCurrentGpuOnly() override {}
    void useDlaCore(int) override {}
};

struct HostBuilder : Builder {
    std::unique_ptr<NetworkDefinition> createNetwork(std::uint32_t) override {
        return make<Definition>("createNetwork");
    }
    std::unique_ptr<BuilderConfig> createConfig() override { return make<Settings>("createConfig"); }
    std::unique_ptr<OptimizationProfile> createProfile() override { return std::make_unique<Profile>(); }
    int dlaCoreCount() const override { return state.dlaCores; }
    Bytes buildSerialized(NetworkDefinition& network, BuilderConfig&) override {
        // Counted even if the build is set to fail.
        ++state.builds;
        return works("buildSerialized") ? static_cast<Definition&>(network).model : Bytes();
    }
};

}  // namespace

Builder* createBuilder() {
    // The caller takes over the bare pointer. A refused make gives null here as well.
    return make<HostBuilder>("createBuilder").release();
}
Runtime* createRuntime() {
    return make<HostRuntime>("createRuntime").release();
}
Parser* createParser(NetworkDefinition& network) {
    return make<ModelParser>("createParser", network).release();
}
Cuda* cuda() {
    // One instance serves the whole process, so a block can be released through any pointer this
    // returns.
    static HostCuda instance;
    return &instance;
}

}  // namespace stand_in
