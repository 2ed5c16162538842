/*
 * Runs ONNX models through an ONNX Runtime library that is loaded while the program runs. The
 * first call that needs it loads the library and makes one shared environment. Each network then
 * opens a session, from the cached optimised file if that is valid, and allocates zeroed memory
 * for its inputs. A run makes new output values and points the output tensors at them, and
 * `feedBack` moves such a value into an input's place. The tensors only view memory that the
 * session's values own, so both lists must change together and keep the same order.
 */
#include <algorithm>
#include <thread>

#include <onnxruntime_cxx_api.h>

#include "foundation/paths.h"
#include "platform/system/environment.h"
#include "platform/system/shared_library.h"
#include "platform/system/thread_name.h"
#include "vision/common/log.h"
#include "vision/engine/network.h"
#include "vision/engine/optimised_cache.h"

namespace vexa::engine {
namespace {

/// Without this the runtime keeps a device id and events in the user's home, to send them to its maker. Its
/// own call for the purpose comes too late for that. It is set before main(), while there is one thread.
const bool kTelemetryIsOff = platform::setEnvironmentVariable("ORT_DISABLE_TELEMETRY", "1");

/// Loads the library for good, and gives its version.
std::string loadLibrary() {
    // It is checked before the library is opened, so a failure here means that the runtime is
    // never loaded at all.
    if (!kTelemetryIsOff) throw std::runtime_error("can't switch off ONNX Runtime's telemetry");
    std::string reason;
    const auto library =
        platform::SharedLibrary::open(WinPathUtil::GetExecDirectory() / ONNX_RUNTIME_LIBRARY, &reason);
    if (!library) throw std::runtime_error("can't load ONNX Runtime: " + reason);

    // `GetApi` gives null when the library doesn't know the version of the interface that this
    // program was built with.
    const auto getApiBase = library->function<const OrtApiBase*()>("OrtGetApiBase");
    const OrtApi* api = getApiBase ? getApiBase()->GetApi(ORT_API_VERSION) : nullptr;
    if (!api) throw std::runtime_error("ONNX Runtime is older than this program needs");
    // The `Ort::` wrappers call through this table, so it has to be set before the environment,
    // options or a session are made.
    Ort::InitApi(api);
    // It has objects that it never destroys, so it must not be unloaded, not even at the program's end.
    [[maybe_unused]] static const auto* volatile const kept = new platform::SharedLibrary(*library);
    return getApiBase()->GetVersionString();
}

// The environment passes on warnings and worse. The severity is dropped here, so an error of the
// runtime also appears as a warning.
void ORT_API_CALL logLine(void*, OrtLoggingLevel, const char*, const char*, const char*,
                          const char* message) {
    VEXA_LOG_W("ONNX Runtime: %s", message);
}

/// The library's one environment. Each network holds it, so that it outlasts them all.
struct Runtime {
    Runtime() { environment.DisableTelemetryEvents(); }

    // It must stay declared before `environment`: members are initialised in this order, and the
    // environment can't be made until `loadLibrary` has set the function table.
    std::string version = loadLibrary();
    Ort::Env environment{ORT_LOGGING_LEVEL_WARNING, "OrtPipeline", logLine, nullptr};
};

/// After a failure the next call tries again.
std::shared_ptr<Runtime> sharedRuntime() {
    // Threads that arrive together wait for one initialisation. An exception leaves the static
    // unset, which is what lets a later call try again.
    static const auto runtime = std::make_shared<Runtime>();
    return runtime;
}

/// The runtime owns its workers from `startWorker` to `joinWorker`.
OrtCustomThreadHandle startWorker(void*, OrtThreadWorkerFn work, void* argument) {
    // The lambda copies `work` and `argument`, because the new thread may start after this
    // function has returned.
    auto thread = std::make_unique<std::jthread>([=] {
        platform::nameThisThread("network");
        work(argument);
    });
    // The handle is the bare pointer to the `jthread`. From here on only `joinWorker` frees it.
    return reinterpret_cast<OrtCustomThreadHandle>(thread.release());
}

// Takes the thread back from its handle. The destructor of `jthread` waits for the work to end
// before the object is freed, so this blocks until the worker is done.
void joinWorker(OrtCustomThreadHandle handle) {
    const std::unique_ptr<const std::jthread> thread(reinterpret_cast<const std::jthread*>(handle));
}

// Both the trial in `directMLProblem` and the real sessions come through here, so they ask for an
// adapter in the same way. An index of 1 becomes the device id "1", while -1 leaves the choice
// among the GPUs to the runtime. Throws `Ort::Exception` when the provider is refused.
void appendDirectML(Ort::SessionOptions& session, int adapter) {
    session.AddConfigEntry("ep.dml.enable_cpu_sync_spinning", "1");
    if (adapter < 0) {
        session.AppendExecutionProvider(
            "DML", {{"performance_preference", "high_performance"}, {"device_filter", "gpu"}});
    } else {
        session.AppendExecutionProvider("DML", {{"device_id", std::to_string(adapter)}});
    }
}

// Builds fresh settings at each call, since `openSession` changes its copy and may need an
// untouched one for a second attempt. Negative thread counts become 0, with which the runtime
// chooses the number itself.
Ort::SessionOptions sessionOptions(const Options& options) {
    Ort::SessionOptions session;
    session.SetGraphOptimizationLevel(ORT_ENABLE_ALL).SetExecutionMode(ORT_SEQUENTIAL).EnableCpuMemArena();
    session.SetIntraOpNumThreads(std::max(options.threads, 0))
        .SetInterOpNumThreads(std::max(options.parallelOperators, 0));
    session.SetCustomCreateThreadFn(startWorker).SetCustomJoinThreadFn(joinWorker);
    // Without spinning, idle workers block instead of burning processor time between operators, at
    // the price of a slower wake-up.
    session.AddConfigEntry("session.intra_op.allow_spinning", "0");
    session.AddConfigEntry("session.inter_op.allow_spinning", "0");
    if (!options.planMemory) session.DisableMemPattern();
    if (options.directMLAdapter) appendDirectML(session, *options.directMLAdapter);
    return session;
}

// Opens the model in one of three ways: directly when there is no cache, from the cached network
// when its digest fits, or from the model while the runtime writes its optimised form to a draft.
Ort::Session openSession(Runtime& runtime, std::span<const std::uint8_t> model, const Options& options) {
    const auto open = [&](std::span<const std::uint8_t> bytes, const Ort::SessionOptions& settings) {
        return Ort::Session(runtime.environment, bytes.data(), bytes.size(), settings);
    };
    if (model.empty()) throw std::runtime_error("the model is missing or empty");
    // What DirectML has compiled can't be saved.
    if (options.cacheFile.empty() || options.directMLAdapter) return open(model, sessionOptions(options));

    const OptimisedCache cache(options.cacheFile, model, runtime.version);
    Ort::SessionOptions settings = sessionOptions(options);
    if (const auto optimised = cache.read()) {
        // The cached graph has been through the optimiser already. Doing it again would cost the
        // time that the cache is there to save.
        settings.SetGraphOptimizationLevel(ORT_DISABLE_ALL);
        return open(*optimised, settings);
    }
    try {
        // The runtime would warn that the file suits this processor only, which the cache sees to.
        settings.SetLogSeverityLevel(ORT_LOGGING_LEVEL_ERROR)
            .SetOptimizedModelFilePath(cache.draft().c_str());
        // The runtime writes the draft while it creates the session, so the file is complete when
        // `open` returns and can be made the cache.
        Ort::Session session = open(model, settings);
        cache.keepDraft();
        return session;
    } catch (const Ort::Exception&) {
        // The second attempt takes new settings, without the draft's path and the raised log
        // level. If the model itself is bad, it fails again here and that exception reaches the
        // caller.
        cache.dropDraft();
        return open(model, sessionOptions(options));  // The folder may be at fault and not the model.
    }
}

// `Other` loses the exact type, which is why the constructor hands the runtime's own type to
// `allocate`.
ElementType elementType(ONNXTensorElementDataType type) {
    if (type == ONNX_TENSOR_ELEMENT_DATA_TYPE_FLOAT) return ElementType::Float;
    return type == ONNX_TENSOR_ELEMENT_DATA_TYPE_FLOAT16 ? ElementType::Half : ElementType::Other;
}

// Describes a tensor that has no memory yet. Open dimensions stay in the shape as the runtime
// reports them, so an output's shape may be settled only by a run. Text is refused because its
// elements aren't plain bytes that `memoryOf` could show.
Tensor declaredTensor(std::string name, const Ort::TypeInfo& info) {
    if (info.GetONNXType() != ONNX_TYPE_TENSOR) throw std::runtime_error(name + " is no tensor");
    const auto tensor = info.GetTensorTypeAndShapeInfo();
    if (tensor.GetElementType() == ONNX_TENSOR_ELEMENT_DATA_TYPE_STRING)
        throw std::runtime_error(name + " holds text");
    return {
        .name = std::move(name), .type = elementType(tensor.GetElementType()), .shape = tensor.GetShape()};
}

// The view lasts as long as the tensor does. Moving the `Ort::Value` hands on its handle and
// leaves the bytes where they are, which `feedBack` relies on.
std::span<std::byte> memoryOf(Ort::Value& value) {
    return {static_cast<std::byte*>(value.GetTensorMutableRawData()), value.GetTensorSizeInBytes()};
}

/// Gives the input its memory, which the value owns.
Ort::Value allocate(Tensor& input, ONNXTensorElementDataType type) {
    // This comes before `CreateTensor`, which needs a settled shape. The separate exception type
    // lets a caller tell this case from a model that can't be opened.
    if (volumeOf(input.shape) == 0) throw OpenShapeError("the input " + input.name + " has no fixed size");
    auto value = Ort::Value::CreateTensor(Ort::AllocatorWithDefaultOptions(), input.shape.data(),
                                          input.shape.size(), type);
    input.memory = memoryOf(value);
    // The runtime's allocator doesn't clear memory. Zero bytes are the number 0 in floats, halves
    // and integers alike.
    std::ranges::fill(input.memory, std::byte{0});
    return value;
}

// The pointers lead into the tensors' own strings. A vector that grows moves its tensors, and
// short strings move with them, so call this only once the list is complete.
std::vector<const char*> namesOf(const std::vector<Tensor>& tensors) {
    std::vector<const char*> names;
    for (const Tensor& tensor : tensors)
        names.push_back(tensor.name.c_str());
    return names;
}

}  // namespace

// Tests in two steps: whether the library has a DirectML provider, and whether that provider
// accepts the adapter for settings that are then thrown away. No model is needed.
std::optional<std::string> directMLProblem(int adapter) {
    // This must come first, since `Ort::GetApi` works only after the library is loaded. A failure
    // to load it is thrown and not returned.
    const auto runtime = sharedRuntime();
    const void* provider = nullptr;
    // `Ort::Status` takes over the returned status and releases it; a null status means success.
    const Ort::Status lookup(Ort::GetApi().GetExecutionProviderApi("DML", ORT_API_VERSION, &provider));
    if (!lookup.IsOK() || !provider) return "Failed to get DirectML Execution Provider API";
    try {
        Ort::SessionOptions trial;
        appendDirectML(trial, adapter);
        return std::nullopt;
    } catch (const Ort::Exception& error) {
        return error.what();
    }
}

// The order of the members matters. `runtime` is ready before `session` is opened with it, and
// destruction runs backwards, so the values and the session are gone before the hold on the
// environment is released.
struct Network::Session {
    Session(std::span<const std::uint8_t> model, const Options& options)
        : session(openSession(*runtime, model, options)) {}

    std::shared_ptr<Runtime> runtime = sharedRuntime();
    Ort::Session session;
    Ort::RunOptions runOptions;
    std::vector<const char*> inputNames;
    std::vector<const char*> outputNames;
    std::vector<Ort::Value> inputs;
    std::vector<Ort::Value> outputs;
};

Network::Network(std::span<const std::uint8_t> model, const Options& options)
    : session_(std::make_unique<Session>(model, options)) {
    const Ort::Session& session = session_->session;
    for (const std::string& name : session.GetInputNames()) {
        // The size is the index of the input at hand, because its tensor is added only on the next
        // line.
        const Ort::TypeInfo info = session.GetInputTypeInfo(inputs_.size());
        // The reference holds until the next `emplace_back`, so it is used up within this round.
        Tensor& input = inputs_.emplace_back(declaredTensor(name, info));
        session_->inputs.push_back(allocate(input, info.GetTensorTypeAndShapeInfo().GetElementType()));
    }
    for (const std::string& name : session.GetOutputNames())
        outputs_.push_back(declaredTensor(name, session.GetOutputTypeInfo(outputs_.size())));
    // The names are taken only now that both vectors have their final size.
    session_->inputNames = namesOf(inputs_);
    session_->outputNames = namesOf(outputs_);
}

// It is defined here because `unique_ptr` needs the complete `Session` to delete it.
Network::~Network() = default;

void Network::run() try {
    Session& own = *session_;
    // The assignment happens only if `Run` succeeds, so after a failure the earlier outputs stay
    // valid. On success it frees them, except those that `feedBack` has moved to the inputs.
    own.outputs = own.session.Run(own.runOptions, own.inputNames.data(), own.inputs.data(), own.inputs.size(),
                                  own.outputNames.data(), own.outputNames.size());
    for (std::size_t i = 0; i < outputs_.size(); ++i) {
        outputs_[i].memory = memoryOf(own.outputs[i]);
        // The shape is read again since an output with open dimensions may differ in size from run
        // to run.
        outputs_[i].shape = own.outputs[i].GetTensorTypeAndShapeInfo().GetShape();
    }
} catch (const Ort::Exception& error) {
    throw RunError(error.what());
}

// The positions come from the addresses, so the arguments must be the very elements of `outputs()`
// and `inputs()`, and not copies.
bool Network::feedBack(const Tensor& output, const Tensor& input) {
    const std::size_t from = &output - outputs_.data();
    const std::size_t to = &input - inputs_.data();
    const bool fits = output.type == input.type && output.shape == input.shape &&
                      output.memory.size() == input.memory.size();
    // Before the first run there are no output values to index, but then the output has no memory
    // while the input has some, so `fits` is false and the index isn't reached. A value that was
    // moved away is null, which catches a second handover.
    if (!fits || !session_->outputs[from]) return false;
    // This frees the input's former memory. The output tensor goes on viewing the bytes it gave
    // away, so until the next run both tensors show the same memory.
    session_->inputs[to] = std::move(session_->outputs[from]);
    inputs_[to].memory = output.memory;
    return true;
}

// The result points into the caller's span, so a tensor found among a network's own can be given
// to `feedBack`. Of several with one name, the first is taken.
const Tensor* findTensor(std::span<const Tensor> tensors, std::string_view name) {
    const auto found = std::ranges::find(tensors, name, &Tensor::name);
    return found == tensors.end() ? nullptr : &*found;
}

}  // namespace vexa::engine
