/*
 * Keeps a detector and a re-identification engine, and makes them anew only when needed. `set`
 * stores a model's description and drops an engine that was made from a different one; `load` then
 * makes whatever is absent or not ready. So the models are set first, then loaded, and the engines
 * are taken once `load` has returned 0.
 */
#include "tracking/controllers/search_engines.h"

#include "tracking/controllers/refusals.h"
#include "tracking/controllers/settings/settings_file.h"
#include "tracking/detection/yolov3/yolov3_detection_config.h"
#include "tracking/engine_factory.h"
#include "tracking/reid/roireid_context.h"
#include "vision/common/constants.h"
#include "vision/common/status.h"
#include "vision/detection/detector.h"

namespace vexa {
namespace {

template <class Engine>
bool isReady(const std::shared_ptr<Engine>& engine) {
    return engine && engine->GetStatus() == status::kOk;
}

std::shared_ptr<Detector> make(const SearchEngines::DetectorModel& model, const EngineFactory& factory) {
    Yolov3DetectionConfig config(Yolov3Task::PersonCarDog);
    config.model_id = model.modelId;
    return factory.makeYolov3Detector(model.path, config, model.engine);
}

std::shared_ptr<RoiReID> make(const SearchEngines::ReIDModel& model, const EngineFactory& factory) {
    // `at` throws for an unknown size. `readFrom` refuses one beforehand, but `set` takes any.
    RoiReIDConfig config(RoiReIDTask{kModelSizes.at(model.size)}, "");
    config.model_id = model.modelId;
    return factory.makeReID(model.path, config, model.engine);
}

}  // namespace

SearchEngines::DetectorModel SearchEngines::DetectorModel::readFrom(const Settings& models) {
    return {.path = models.modelFile("detector_model"), .engine = models.engine("detector_engine")};
}

SearchEngines::ReIDModel SearchEngines::ReIDModel::readFrom(const Settings& models) {
    return {.path = models.modelFile("roi_reid"),
            .size = models.reidTask("roi_reid_task_type"),
            .engine = models.engine("roi_reid_engine")};
}

void SearchEngines::set(const DetectorModel& model) {
    // Must come before the assignment, after which the two would always be equal. Setting an equal
    // model again keeps the loaded engine.
    if (model != detectorModel_) detector_.reset();
    detectorModel_ = model;
}

void SearchEngines::set(const ReIDModel& model) {
    if (model != reidModel_) reid_.reset();
    reidModel_ = model;
}

int SearchEngines::load() {
    if (!isReady(detector_)) detector_ = make(detectorModel_, factory_);
    if (!isReady(detector_)) return refuse("Failed to create detector.");
    // If this engine fails, the detector stays loaded, and the next call tries only what isn't
    // ready.
    if (!isReady(reid_)) reid_ = make(reidModel_, factory_);
    if (!isReady(reid_)) return refuse("Failed to create re-id context.");
    return status::kOk;
}

}  // namespace vexa
