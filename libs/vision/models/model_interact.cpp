#include "vision/models/model_interact.h"

#include "vision/common/log.h"
#include "vision/common/status.h"

namespace vexa {

const ModelInteract* ModelInteract::GetInstance() {
    static const ModelInteract instance(ModelPlatform::Unset);
    return &instance;
}

ModelInfo ModelInteract::GetModelInfo(int id) const {
    switch (platform_) {
        case ModelPlatform::Android:
            return form_.GetAndroidModelInfo(id);
        case ModelPlatform::IOS:
            return form_.GetIOSModelInfo(id);
        case ModelPlatform::Dekto:
            return form_.GetDektoModelInfo(id);
        case ModelPlatform::Unset:
            VEXA_LOG_E("haven't set platform");
    }
    return {};
}

int ModelInteract::GetModelIDFromName(const std::string& name) const {
    return form_.GetModelIDFromName(name, platform_);
}

int Check(const std::string& modelPath, int id, EngineType engine, const ModelInteract& table) {
    if (modelPath.empty()) return status::kInvalidModelFile;
    if (engine != EngineType::MNN && engine != EngineType::CoreML) {
        VEXA_LOG_E("unsupport engine type");
        return status::kUnsupportedEngine;
    }
    const std::string name = modelPath.substr(modelPath.rfind('/') + 1);
    const ModelInfo info = table.GetModelInfo(id);
    const ModelFile& file = engine == EngineType::MNN ? info.mnn_model : info.coreml_model;
    const bool listed = !name.empty() && (name == file.model || name == file.compatible_model);
    return listed ? status::kOk : status::kInvalidModelFile;
}

}  // namespace vexa
