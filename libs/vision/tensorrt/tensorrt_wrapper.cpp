/*
 * Loads the TensorRT libraries once per process and passes calls on to their entry points. The
 * first `TensorRTWrapper` creates the shared `TensorRTSymbols`, which opens the libraries and then
 * looks up the functions; later wrappers share that object. If either step fails, the status stays
 * at its error value and the entries stay null, so each creating call logs a message and returns
 * null instead of jumping through a null pointer.
 */
#include "vision/tensorrt/tensorrt_wrapper.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <iostream>

#include "foundation/paths.h"
#include "foundation/text.h"
#include "platform/system/shared_library.h"
#include "vision/common/log.h"
#include "vision/common/status.h"

namespace vexa::trt {

// `getenv` gives null for an unset variable, and a string can't be made from null.
const std::string TensorRTLibPath = [] {
    const char* const path = std::getenv("TensorRT_LIB_PATH");
    return path ? path : ".";
}();

/// The libraries and their entry points: all of them, or none.
class TensorRTSymbols {
public:
    struct Entries {
        CreateInferBuilderEntry* createBuilder = nullptr;
        CreateInferRuntimeEntry* createRuntime = nullptr;
        CreateParserEntry* createParser = nullptr;
        CudaEntry* cuda = nullptr;
    };

    explicit TensorRTSymbols(const std::filesystem::path& directory) {
        if (load(directory)) bind();
    }

    // Starts as a failure; only a complete `bind` changes it, together with `entries`.
    int status = status::kNoTensorRT;
    Entries entries;

private:
    static constexpr const char* kCore = "tensorrt_rtx_1_1";
    // The core library stands at 0, 2 and 3, the parser at 1. `bind` uses places 0 and 1.
    static constexpr std::array kNames = {kCore, "tensorrt_onnxparser_rtx_1_1", kCore, kCore};

    bool load(const std::filesystem::path& directory) {
        std::array<std::string, kNames.size()> paths;
        // A failure doesn't end the loop, so the log below can list all four paths.
        for (const std::size_t i : {0, 2, 3, 1}) {  // The parser needs the core.
            const std::filesystem::path path = directory / platform::SharedLibrary::fileName(kNames[i]);
            libraries_[i] = platform::SharedLibrary::open(path);
            paths[i] = text::toUtf8(path);
        }
        if (std::ranges::all_of(libraries_, [](const auto& library) { return library.has_value(); }))
            return true;
        VEXA_LOG_E("Fail to load TensorRT lib");
        VEXA_LOG_E("Try to search lib: %s,\n %s,\n %s,\n %s,\n in dir: %s ", paths[0].c_str(),
                   paths[1].c_str(), paths[2].c_str(), paths[3].c_str(), text::toUtf8(directory).c_str());
        return false;
    }

    void bind() {
        const platform::SharedLibrary& core = *libraries_[0];
        const Entries found{
            .createBuilder = core.function<CreateInferBuilderEntry>("createInferBuilder_INTERNAL"),
            .createRuntime = core.function<CreateInferRuntimeEntry>("createInferRuntime_INTERNAL"),
            .createParser = libraries_[1]->function<CreateParserEntry>("createNvOnnxParser_INTERNAL"),
            .cuda = core.function<CudaEntry>("vexaCudaRuntime")};
        // The plugin registry only has to exist; its address isn't kept. `entries` is assigned as
        // a whole, so it is never half filled.
        if (found.createBuilder && found.createRuntime && found.createParser && found.cuda &&
            core.symbol("getPluginRegistry")) {
            entries = found;
            status = status::kOk;
        } else {
            VEXA_LOG_E("Fail to find functions symbols in tensorrt lib");
        }
    }

    // Array elements are destroyed from the last to the first, so the parser goes before the core
    // at place 0.
    std::array<std::optional<platform::SharedLibrary>, kNames.size()> libraries_;
};

namespace {

// Joining paths lets an absolute directory replace the program's folder, while a relative one is
// appended: "/app" and "../trt" give "/trt" once normalized.
std::shared_ptr<const TensorRTSymbols> loadSymbols(const std::string& directory) {
    VEXA_LOG_I("%s", directory.empty() ? "using cmake trt path" : "using enviromental varibles trt path");
    return std::make_shared<TensorRTSymbols>(
        (WinPathUtil::GetExecDirectory() / text::pathFromUtf8(directory)).lexically_normal());
}

template <class Result, class... Arguments>
Result* call(Result* (*entry)(Arguments&...), Arguments&... arguments) {
    if (entry) return entry(arguments...);
    VEXA_LOG_E("failed to init TensorRT symbols, trying to call an null func ptr");
    return nullptr;
}

// The names follow the order of `Severity`. A value outside the enum, even a negative one, becomes
// a large index and gives "Error".
const char* nameOf(ILogger::Severity severity) {
    constexpr std::array kNames = {"Internal Error", "Error", "Warning", "Info", "Verbose"};
    const auto index = static_cast<std::size_t>(severity);
    return index < kNames.size() ? kNames[index] : "Error";
}

}  // namespace

// Lower values are more severe: a threshold of Warning (2) prints 0 to 2 and drops Info (3).
void Logger::log(Severity severity, const char* message) {
    if (severity <= threshold) std::cout << "[TRT " << nameOf(severity) << "] " << message << std::endl;
}

TensorRTWrapper::TensorRTWrapper(const std::string& directory) {
    // A static local is initialized once, even when threads race for it, so `directory` counts in
    // the first call only.
    static const auto symbols = loadSymbols(directory);
    symbols_ = symbols;
    if (GetStatus() != status::kOk) VEXA_LOG_E("failed to init TensorRT symbols");
}

int TensorRTWrapper::GetStatus() const {
    return symbols_->status;
}

std::unique_ptr<Builder> TensorRTWrapper::CreateInferBuilder(ILogger& logger) const {
    return std::unique_ptr<Builder>(call(symbols_->entries.createBuilder, logger));
}

std::unique_ptr<Runtime> TensorRTWrapper::CreateInferRuntime(ILogger& logger) const {
    return std::unique_ptr<Runtime>(call(symbols_->entries.createRuntime, logger));
}

std::unique_ptr<Parser> TensorRTWrapper::CreateParser(NetworkDefinition& network, ILogger& logger) const {
    return std::unique_ptr<Parser>(call(symbols_->entries.createParser, network, logger));
}

// Unlike the three above, this object isn't the caller's to delete, hence the plain pointer.
Cuda* TensorRTWrapper::cuda() const {
    return call(symbols_->entries.cuda);
}

}  // namespace vexa::trt
