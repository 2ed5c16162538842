#include "tracking/controllers/faces/orq_face_tracker.h"

#include <array>

#include "tracking/controllers/refusals.h"
#include "tracking/controllers/settings/engine_settings.h"
#include "tracking/controllers/settings/settings_file.h"
#include "tracking/detection/detections.h"
#include "vision/common/constants.h"
#include "vision/common/log.h"
#include "vision/inference/engine_config.h"

namespace vexa {
namespace {

/// The box of the detection that overlaps the place best, or nothing if that is too little.
std::optional<cv::Rect2d> boxAt(const cv::Rect2d& place, const std::vector<ObjectDetection>& finds,
                                double leastIoU) {
    const BestOverlap best = findBestOverlap(finds, place);
    return best.iou > leastIoU ? std::optional(finds[best.index].box) : std::nullopt;
}

}  // namespace

OrqFaceTracker::OrqFaceTracker(std::shared_ptr<TrackerAlgorithm> tracker, const EngineFactory& engines)
    : FaceTracker({.tracker = "OrqFaceTracker", .followed = label::kHead, .detecting = "Update"},
                  std::move(tracker), engines) {}

int OrqFaceTracker::SetParameter(const std::string& path, const std::string& modelDirectory) {
    const int result = readSettings(path, modelDirectory, config_, [](const Settings& file, Config& config) {
        const Settings own = file["OrqFaceTracker"];
        config.head_model = own["model_path"].modelFile("head_model");
        read(own, config);
    });
    return result == status::kOk ? loadEngines() : result;
}

int OrqFaceTracker::loadEngines() {
    if (hasEngines()) return status::kOk;
    dropEngines();
    auto heads = detectorSettings(mmdet::MMDetectionTask::kHead, "1b33755b", 0.65f);
    auto faces = detectorSettings(mmdet::MMDetectionTask::kFaceAmbarella, "", 0.6f);
    util::CreateSharedRuntime(std::array{&heads.mnn_config, &faces.mnn_config});
    const Engines engines{
        .followed = factory_.makeDetector(config_.head_model, heads, config_.detector_engine),
        .faces = factory_.makeDetector(config_.detector_model, faces, config_.detector_engine),
        .recognition = makeFaceEngine(),
        .madeFrom = config_};
    const int result =
        checkEngines({{engines.faces->GetStatus(), "OrqFaceTracker::Failed to create face detector."},
                      {engines.followed->GetStatus(), "OrqFaceTracker::Failed to create head detector."},
                      {engines.recognition->GetStatus(), "OrqFaceTracker::Failed to create face engine."}});
    if (result == status::kOk) engines_ = engines;
    return result;
}

int OrqFaceTracker::Init(const cv::Mat& image, std::int64_t time, const cv::Rect2d& box,
                         const std::string& targetClass) {
    if (targetClass != label::kFace) return refuse("OrqFaceTracker::Target Class match failed");
    if (const int result = start(image, time, box)) return result;
    std::vector<ObjectDetection> heads;
    if (engines_->followed->Detect(image, heads, /*do_nms=*/true) != status::kOk)
        return refuse("OrqFaceTracker::Init  head det failed");
    moveTo(boxAt(box, heads, 0.3).value_or(box));
    return status::kOk;
}

cv::Rect2d OrqFaceTracker::faceAt(const cv::Mat& image, const cv::Rect2d& head) {
    std::vector<ObjectDetection> faces;
    if (engines_->faces->Detect(image, faces, /*do_nms=*/true) != status::kOk)
        VEXA_LOG_E("OrqFaceTracker::FaceBoxUpdate failed");
    return boxAt(head, faces, 0.2).value_or(cv::Rect2d());
}

}  // namespace vexa
