/*
 * Runs the shared person and head detectors on a part of the image and keeps the results for
 * whichever way of framing people is in use.
 */
#include "tracking/crowds/framing/people_in_view.h"

#include "tracking/crowds/framing/person_pose.h"
#include "tracking/crowds/framing/regions.h"
#include "vision/common/log.h"

namespace vexa {
namespace {

constexpr double kHeadRegionScale = 1.2;
constexpr int kSmallestHeadRegion = 16;

}  // namespace

bool PeopleInView::DetectPeople(const cv::Mat& image, const cv::Rect& region, float minScore) {
    if (!detectIn(*person_detector, image, region, label::kPerson, minScore, person_detections)) {
        VEXA_LOG_E("OrqMultiPlaneProcessor::UpdatePersonDetection: failed to detect person from image.");
        return false;
    }
    dropTwins(person_detections);
    return true;
}

bool PeopleInView::DetectHeads(const cv::Mat& image, const cv::Rect2d& around, float minScore) {
    cv::Rect region;
    if (config.head_region_from_selected)
        region = ComputeContextRegion(around, image.size(), kHeadRegionScale);
    // An empty region makes detectIn search the whole image. That happens without the setting, for
    // a box of no size, and when 16 pixels or less are left of a side.
    if (std::min(region.width, region.height) <= kSmallestHeadRegion) region = {};
    return detectIn(*head_detector, image, region, label::kHead, minScore, head_detections);
}

}  // namespace vexa
