#pragma once

#include <memory>
#include <string>

#include "vision/common/engine_type.h"
#include "vision/common/log.h"
#include "vision/common/status.h"
#include "vision/models/model_interact.h"

namespace vexa {

/// Stands in for the engine of the wanted type, of which there is one for MNN only. A context that isn't
/// ready answers every call with its status.
template <class Interface>
class EngineContext : public Interface {
public:
    [[nodiscard]] int GetStatus() const final { return status_; }

protected:
    struct Opening {
        const char* logTag;
        EngineType type;
        int modelId = 0;  ///< Unless it is 0, the model's file is checked against this id.
        int statusForOtherTypes = status::kNoImplementation;
    };

    template <class MnnEngine, class Config>
    void open(const std::string& modelPath, const Config& config, const Opening& opening) {
        const log_util::LogGuard guard(opening.logTag, &status_);
        if (opening.modelId != 0 && Check(modelPath, opening.modelId, opening.type) != status::kOk) {
            VEXA_LOG_E("model check failed");
            status_ = status::kInvalidModelFile;
        } else if (opening.type != EngineType::MNN) {
            status_ = opening.statusForOtherTypes;
        } else {
            engine_ = std::make_unique<MnnEngine>(modelPath, config);
            status_ = engine_->GetStatus();
        }
    }

    template <class Call, class... Arguments>
    [[nodiscard]] int forward(Call call, Arguments&... arguments) {
        return status_ == status::kOk ? (engine_.get()->*call)(arguments...) : status_;
    }

private:
    int status_ = status::kNoImplementation;
    std::unique_ptr<Interface> engine_;
};

}  // namespace vexa
