#pragma once

#include <string>

#include "vision/common/engine_type.h"
#include "vision/models/model_form.h"

namespace vexa {

/// The model table of one platform. It never changes, so any thread may ask.
class ModelInteract {
public:
    /// The one of this process. Its platform is unset: it knows no model, and logs that when it is asked.
    [[nodiscard]] static const ModelInteract* GetInstance();
    explicit ModelInteract(ModelPlatform platform) : platform_(platform) {}

    [[nodiscard]] ModelPlatform GetPlatform() const { return platform_; }
    [[nodiscard]] ModelInfo GetModelInfo(int id) const;
    [[nodiscard]] int GetModelIDFromName(const std::string& name) const;

private:
    ModelPlatform platform_;
    ModelForm form_;
};

/// 0 when the file at the path is the one that the table lists for the id and the engine, 201 for an engine
/// that has no files there, else 500.
[[nodiscard]] int Check(const std::string& modelPath, int id, EngineType engine,
                        const ModelInteract& table = *ModelInteract::GetInstance());

}  // namespace vexa
