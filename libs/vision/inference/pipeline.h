#pragma once

#include <string_view>

namespace vexa::util {

/// The name by which a caller asks for a model's first input or output.
inline constexpr std::string_view kDefaultTensor = "default";

/// One loaded model on one engine. One thread at a time.
class Pipeline {
public:
    virtual ~Pipeline() = default;

    /// Runs the model once on the inputs as they were filled.
    [[nodiscard]] virtual int RunSession() = 0;
};

}  // namespace vexa::util
