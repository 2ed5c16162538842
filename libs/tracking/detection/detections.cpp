#include "tracking/detection/detections.h"

#include "tracking/geometry/box_measures.h"
#include "vision/common/log.h"
#include "vision/common/status.h"

namespace vexa {

std::vector<ObjectDetection> detectClass(Detector& detector, const cv::Mat& image, const std::string& label) {
    std::vector<ObjectDetection> found;
    if (detector.Detect(image, found, true) != status::kOk) return {};
    std::erase_if(found, [&](const ObjectDetection& one) { return one.label != label; });
    for (const ObjectDetection& one : found)
        VEXA_LOG_TRACE("det: %s, box: [%f, %f] from [%f, %f], conf: %f.\n", one.label.c_str(), one.box.width,
                       one.box.height, one.box.x, one.box.y, one.score);
    return found;
}

BestOverlap findBestOverlap(const std::vector<ObjectDetection>& detections, const cv::Rect2d& box) {
    BestOverlap best;
    for (std::size_t index = 0; index < detections.size(); ++index) {
        const cv::Rect2d common = util::BoxIntersection(detections[index].box, box);
        const double iou = util::BoxIoU(detections[index].box, box);
        VEXA_LOG_TRACE("intersect box: [%f, %f] from [%f, %f], iou: %f.\n", common.width, common.height,
                       common.x, common.y, iou);
        if (iou > best.iou) best = {.index = index, .iou = iou};
    }
    return best;
}

}  // namespace vexa
