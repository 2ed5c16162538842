#include "tracking/controllers/faces/longterm_face_tracker.h"

#include "tracking/controllers/refusals.h"
#include "tracking/controllers/settings/engine_settings.h"
#include "tracking/controllers/settings/settings_file.h"
#include "vision/common/constants.h"

namespace vexa {

LongTermFaceTracker::LongTermFaceTracker(std::shared_ptr<TrackerAlgorithm> tracker,
                                         const EngineFactory& engines)
    : FaceTracker({.tracker = "LongTermFaceTracker", .followed = label::kFace, .detecting = "FaceMotUpdate"},
                  std::move(tracker), engines) {}

int LongTermFaceTracker::SetParameter(const std::string& path, const std::string& modelDirectory) {
    const int result = readSettings(path, modelDirectory, config_, [](const Settings& file, Config& config) {
        const Settings own = file["LongTermFaceTracker"];
        read(own, config);
        config.caution_ms = config.max_lost_recover_ms;
        config.occ_active = own["param"].flag("occ_active");
    });
    return result == status::kOk ? loadEngines() : result;
}

int LongTermFaceTracker::loadEngines() {
    if (hasEngines()) return status::kOk;
    dropEngines();
    const auto settings = detectorSettings(mmdet::MMDetectionTask::kFaceAmbarella, "", 0.6f);
    const auto faces = factory_.makeDetector(config_.detector_model, settings, config_.detector_engine);
    if (const int result =
            checkEngines({{faces->GetStatus(), "LongTermFaceTracker::Failed to create detector."}}))
        return result;
    const auto recognition = makeFaceEngine();
    if (const int result =
            checkEngines({{recognition->GetStatus(), "LongTermFaceTracker::Failed to create face engine."}}))
        return result;
    engines_ = {.followed = faces, .faces = faces, .recognition = recognition, .madeFrom = config_};
    return status::kOk;
}

int LongTermFaceTracker::Init(const cv::Mat& image, std::int64_t time, const cv::Rect2d& box,
                              const std::string& targetClass) {
    if (targetClass != label::kFace) return refuse("LongTermFaceTracker::Target Class match failed");
    if (const int result = checkTarget(image, box, "LongTermFaceTracker::")) return result;
    return start(image, time, box);
}

}  // namespace vexa
