#pragma once

#include <memory>
#include <string>

#include "vision/tensorrt/tensorrt_api.h"

namespace vexa::trt {

/// Where the libraries lie: TensorRT_LIB_PATH as it was when the program started, else ".".
extern const std::string TensorRTLibPath;

/// Prints TensorRT's messages up to a severity on standard output.
class Logger : public ILogger {
public:
    explicit Logger(Severity threshold) : threshold(threshold) {}
    void log(Severity severity, const char* message) override;

    Severity threshold;
};

class TensorRTSymbols;

/// The way into the TensorRT libraries. The first wrapper of a process loads them, and its outcome holds for
/// all later ones.
class TensorRTWrapper {
public:
    /// A directory that is empty or relative counts from the program's folder, never from the current one:
    /// whoever owns that would choose our code.
    explicit TensorRTWrapper(const std::string& directory);

    /// 0, or 107 without the libraries. Then the calls below log it and give null.
    [[nodiscard]] int GetStatus() const;

    [[nodiscard]] std::unique_ptr<Builder> CreateInferBuilder(ILogger& logger) const;
    [[nodiscard]] std::unique_ptr<Runtime> CreateInferRuntime(ILogger& logger) const;
    [[nodiscard]] std::unique_ptr<Parser> CreateParser(NetworkDefinition& network, ILogger& logger) const;
    [[nodiscard]] Cuda* cuda() const;

private:
    std::shared_ptr<const TensorRTSymbols> symbols_;
};

}  // namespace vexa::trt
