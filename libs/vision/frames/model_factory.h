#pragma once

#include <memory>
#include <string>

#include "vision/common/engine_type.h"

namespace vexa {

/// Makes a family's model on one engine.
template <class Model, class Config>
class ModelFactory {
public:
    virtual ~ModelFactory() = default;
    [[nodiscard]] virtual std::shared_ptr<Model> Create(const std::string& modelPath,
                                                        const Config& config) const = 0;

    template <class Implementation>
    class Of;

    /// The one of the three factories that the engine type asks for; null for any other type.
    template <class Mnn, class TensorRT, class OnnxRuntime>
    [[nodiscard]] static std::unique_ptr<ModelFactory> choose(EngineType engine) {
        if (engine == EngineType::MNN) return std::make_unique<Mnn>();
        if (engine == EngineType::TensorRT) return std::make_unique<TensorRT>();
        if (engine == EngineType::OnnxRuntime) return std::make_unique<OnnxRuntime>();
        return nullptr;
    }
};

template <class Model, class Config>
template <class Implementation>
class ModelFactory<Model, Config>::Of : public ModelFactory {
public:
    std::shared_ptr<Model> Create(const std::string& modelPath, const Config& config) const override {
        return std::make_shared<Implementation>(modelPath, config);
    }
};

}  // namespace vexa
