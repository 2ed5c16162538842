#include "tracking/crowds/people/det_batch.h"

#include <algorithm>

#include "tracking/geometry/box_measures.h"
#include "tracking/geometry/boxes.h"
#include "tracking/reid/feature_rows.h"
#include "tracking/reid/roireid_context.h"
#include "vision/common/log.h"

namespace vexa::mot_frame {
namespace {

constexpr float kMinSizeRatio = 0.01f;
constexpr double kTouchingIoU = 0.05;
constexpr double kOverlappedIoU = 0.2;

bool isTiny(const cv::Rect2d& box, cv::Size image) {
    const float width = static_cast<float>(box.width) / static_cast<float>(image.width);
    const float height = static_cast<float>(box.height) / static_cast<float>(image.height);
    return !(width >= kMinSizeRatio && height >= kMinSizeRatio);
}

cv::Rect pixelsOf(const cv::Rect2d& box, cv::Size image) {
    return clippedTo(cv::Rect(box), image);
}

CorrStatus statusOf(double maxIoU) {
    if (maxIoU < kTouchingIoU) return CorrStatus::kIsolated;
    return maxIoU < kOverlappedIoU ? CorrStatus::kTouching : CorrStatus::kOverlapped;
}

void measureOverlaps(std::vector<Sighting>& people) {
    for (Sighting& one : people) {
        for (const Sighting& other : people) {
            if (&one != &other)
                one.max_iou = std::max(one.max_iou, util::BoxIoU(one.person.box, other.person.box));
        }
        one.status = statusOf(one.max_iou);
    }
}

/// A row for each person.
cv::Mat extractPersonFeatures(const cv::Mat& image, const std::vector<Sighting>& people, RoiReID* reid) {
    const auto count = static_cast<int>(people.size());
    cv::Mat features;
    if (reid && count > 0) {
        RoiReID::Rois rois;
        for (const Sighting& one : people)
            rois.push_back(pixelsOf(one.person.box, image.size()));
        const int status = reid->Extract(image, rois, features);
        if (status == 0 && features.rows == count) return features;
        VEXA_LOG_W("MotFrameTracker: no features of %d people, status %d.\n", count, status);
    }
    return cv::Mat::zeros(count, kReIDFeatureLength, CV_32F);
}

}  // namespace

void FilterDetections(std::vector<ObjectDetection>& dets, cv::Size image) {
    std::erase_if(dets, [&](const ObjectDetection& det) { return isTiny(det.box, image); });
    for (ObjectDetection& det : dets)
        det.box = clippedTo(det.box, image);
    std::erase_if(dets, [&](const ObjectDetection& det) { return pixelsOf(det.box, image).empty(); });
}

DetBatch MakeDetBatch(const cv::Mat& image, std::vector<ObjectDetection> dets, RoiReID* reid) {
    DetBatch batch;
    for (ObjectDetection& det : dets)
        batch.people.push_back({.person = std::move(det)});
    measureOverlaps(batch.people);
    batch.person_feats = extractPersonFeatures(image, batch.people, reid);
    for (int row = 0; row < batch.person_feats.rows; ++row) {
        cv::Mat feature = batch.person_feats.row(row);
        if (util::ScaleToUnitLength(feature)) batch.people[row].person_feat = feature;
    }
    return batch;
}

}  // namespace vexa::mot_frame
