/*
 * Adapts the long-term tracking to a visual tracker that the detector corrects at intervals. The
 * base class calls `RunDetectAssist` after enough good frames; a person is then placed by the
 * failure recovery, a target of another class by the detection that overlaps the box best.
 * Settings are collected in one `Search` and handed over together.
 */
#include "tracking/controllers/longterm/long_term_cf_tracker.h"

#include <tuple>

#include "tracking/controllers/settings/settings_file.h"
#include "tracking/detection/detections.h"
#include "tracking/geometry/boxes.h"
#include "tracking/recovery/cf_failure_recovery.h"

namespace vexa {

int LongTermCFTracker::SetParameter(const std::string& path, const std::string& modelDirectory) {
    return readSettings(path, modelDirectory, [&](const Settings& file) {
        const Settings section = file["LongtermCFTracker"];
        Search search = readSearch(section["model_path"], section["param"], file["CFFailureRecovery"]);
        // `readSearch` leaves this value at its default, so it has to be set before `searchAs`
        // copies the parameters.
        search.param.valid_conf = section["param"].number("valid_conf");
        searchAs(search);
    });
}

std::unique_ptr<FailureRecovery> LongTermCFTracker::makeRecovery() const {
    return std::make_unique<CFFailureRecovery>(engines_.detector(), engines_.reid(), targetClass_,
                                               recoveryParam_);
}

void LongTermCFTracker::RunDetectAssist(const cv::Mat& image, const cv::Rect2d& box) {
    if (isPerson())
        moveToPerson(image, box);
    else
        moveToDetection(image, box);
}

void LongTermCFTracker::moveToPerson(const cv::Mat& image, const cv::Rect2d& box) {
    cv::Rect2d place;
    bool isPersonNear = false;
    const int result = recovery_->RunNearPersonFailureDetect(image, box, place, isPersonNear);
    // The place isn't used then: the tracker stays where it is, and only the recovery's status
    // changes.
    if (result == status::kPersonOcclusion) return reportPersonOcclusion();
    if (result != status::kOk) return;
    place = clippedTo(place, image.size());
    // Beside another person the tracker keeps what it knows of the target.
    std::ignore = isPersonNear ? tracker_->ReInit(image, place) : Reinit(image, {.box = place});
}

void LongTermCFTracker::moveToDetection(const cv::Mat& image, const cv::Rect2d& box) {
    const std::vector<ObjectDetection> detections = detectClass(*engines_.detector(), image, targetClass_);
    const BestOverlap best = findBestOverlap(detections, box);
    // Without enough overlap the tracker simply carries on. A restart changes neither the recovery
    // nor the box reported for this frame; its effect shows with the next `Update`.
    if (best.iou > kLeastOverlap)
        std::ignore = tracker_->Init(image, clippedTo(detections[best.index].box, image.size()));
}

}  // namespace vexa
