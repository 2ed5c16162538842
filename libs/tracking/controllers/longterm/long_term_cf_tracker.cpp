#include "tracking/controllers/longterm/long_term_cf_tracker.h"

#include "tracking/controllers/settings/settings_file.h"
#include "tracking/detection/detections.h"
#include "tracking/geometry/boxes.h"
#include "tracking/recovery/cf_failure_recovery.h"
#include "vision/common/log.h"

namespace vexa {

int LongTermCFTracker::SetParameter(const std::string& path, const std::string& modelDirectory) {
    return readSettings(path, modelDirectory, [&](const Settings& file) {
        const Settings section = file["LongtermCFTracker"];
        readSearch(section["model_path"], section["param"], file["CFFailureRecovery"]);
        param_.valid_conf = section["param"].number("valid_conf");
    });
}

std::unique_ptr<FailureRecovery> LongTermCFTracker::makeRecovery() const {
    return std::make_unique<CFFailureRecovery>(engines_.detector(), engines_.reid(), targetClass_,
                                               recoveryParam_);
}

bool LongTermCFTracker::RunDetectAssist(const cv::Mat& image, const cv::Rect2d& box) {
    return isPerson() ? moveToPerson(image, box) : moveToDetection(image, box);
}

bool LongTermCFTracker::moveToPerson(const cv::Mat& image, const cv::Rect2d& box) {
    cv::Rect2d place;
    bool isPersonNear = false;
    const int result = recovery_->RunNearPersonFailureDetect(image, box, place, isPersonNear);
    if (result == status::kPersonOcclusion) {
        reportPersonOcclusion();
        return true;
    }
    if (result != status::kOk) return false;
    place = clippedTo(place, image.size());
    // Beside another person the tracker keeps what it knows of the target.
    return (isPersonNear ? tracker_->ReInit(image, place) : Reinit(image, {.box = place})) == status::kOk;
}

bool LongTermCFTracker::moveToDetection(const cv::Mat& image, const cv::Rect2d& box) {
    const std::vector<ObjectDetection> detections = detectClass(*engines_.detector(), image, targetClass_);
    const BestOverlap best = findBestOverlap(detections, box);
    if (best.iou <= kLeastOverlap) {
        VEXA_LOG_W("iou too small, false: %f\n", best.iou);
        return false;
    }
    return tracker_->Init(image, clippedTo(detections[best.index].box, image.size())) == status::kOk;
}

}  // namespace vexa
