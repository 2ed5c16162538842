#pragma once

#include <filesystem>
#include <memory>
#include <optional>
#include <span>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "vision/tensors/tensor.h"

/// The engine that runs networks. ONNX Runtime is behind it, and is loaded by the first call that needs it.
/// What fails throws a std::exception with the engine's reason.
namespace vexa::engine {

struct Options {
    /// Threads that work on one operator, and on several at once, the caller's among them. 0 is one for
    /// each core. They sleep when they have no work.
    int threads = 0;
    int parallelOperators = 0;
    bool planMemory = true;  ///< Lets the engine lay out all intermediate results in advance.
    /// Runs the network through DirectML on this adapter; a negative index takes the fastest.
    std::optional<int> directMLAdapter;
    /// Keeps the optimised network for the next time. A file that is damaged, or was made from another model
    /// or on another machine, is replaced.
    std::filesystem::path cacheFile;
};

/// Why DirectML can't be had on the adapter; nothing when it can.
[[nodiscard]] std::optional<std::string> directMLProblem(int adapter);

/// The engine has taken the model, but one of its inputs has no fixed size.
struct OpenShapeError : std::runtime_error {
    using std::runtime_error::runtime_error;
};

/// The network has refused to run.
struct RunError : std::runtime_error {
    using std::runtime_error::runtime_error;
};

/// A loaded network with its tensors, in the model's order. One thread at a time; networks don't disturb
/// each other.
class Network {
public:
    /// `model` is an ONNX graph. It isn't needed afterwards.
    Network(std::span<const std::uint8_t> model, const Options& options);
    ~Network();

    /// The tensors stay where they are while the network lives. Inputs begin as zeros and keep their values.
    [[nodiscard]] std::span<const Tensor> inputs() const { return inputs_; }
    /// A run that succeeds gives them other memory, which is valid until the next such run.
    [[nodiscard]] std::span<const Tensor> outputs() const { return outputs_; }

    void run();
    /// Gives an input the values that the last run has left in an output, by handing it their memory. Both
    /// must be tensors of this network. False when they differ in shape or type, or the output has been
    /// handed on already.
    [[nodiscard]] bool feedBack(const Tensor& output, const Tensor& input);

private:
    struct Session;
    std::unique_ptr<Session> session_;
    std::vector<Tensor> inputs_;
    std::vector<Tensor> outputs_;
};

/// Null when none has the name.
[[nodiscard]] const Tensor* findTensor(std::span<const Tensor> tensors, std::string_view name);

}  // namespace vexa::engine
