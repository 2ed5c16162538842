#include "vision/models/model_watch_dog.h"

#include <cstdint>

#include "vision/common/log.h"
#include "vision/models/model_interact.h"

namespace vexa::util {
namespace {

unsigned long long numberOf(const void* key) {
    return reinterpret_cast<std::uintptr_t>(key);
}

}  // namespace

ModelWatchDog* ModelWatchDog::GetInstance() {
    static ModelWatchDog instance;
    return &instance;
}

void ModelWatchDog::RegisterModel(const void* key, const std::string& modelPath, int kind) {
    const std::lock_guard lock(mutex_);
    const std::string name = modelPath.substr(modelPath.find_last_of("/\\") + 1);
    const int id = ModelInteract::GetInstance()->GetModelIDFromName(name);
    records_[key] = {modelPath, id, kind};
    VEXA_LOG_I("RegisterModel [%llu: %d_%s]", numberOf(key), id, modelPath.c_str());
}

void ModelWatchDog::UnregisterModel(const void* key) {
    const std::lock_guard lock(mutex_);
    VEXA_LOG_I("UnregisterModel [%llu]", numberOf(key));
    records_.erase(key);
}

ModelWatchDog::Registration::Registration(const void* owner, const std::string& modelPath) : owner_(owner) {
    GetInstance()->RegisterModel(owner_, modelPath, 0);
}

ModelWatchDog::Registration::~Registration() {
    GetInstance()->UnregisterModel(owner_);
}

}  // namespace vexa::util
