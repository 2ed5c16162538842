/*
 * Turns raw detections into the people of one frame. FilterDetections is meant to run first, as
 * MakeDetBatch expects boxes inside the image. MakeDetBatch then measures how much the people
 * overlap and attaches a feature to each one that has any. Row numbers of the feature matrix and
 * indices of the people stay the same throughout.
 */
#include "tracking/crowds/people/det_batch.h"

#include <algorithm>

#include <opencv2/core.hpp>

#include "tracking/geometry/box_measures.h"
#include "tracking/geometry/boxes.h"
#include "tracking/reid/feature_rows.h"
#include "tracking/reid/unit_features.h"

namespace vexa::mot_frame {
namespace {

constexpr float kMinSizeRatio = 0.01f;
constexpr double kTouchingIoU = 0.05;
constexpr double kOverlappedIoU = 0.2;

bool isTiny(const cv::Rect2d& box, cv::Size image) {
    const float width = static_cast<float>(box.width) / static_cast<float>(image.width);
    const float height = static_cast<float>(box.height) / static_cast<float>(image.height);
    // Both sides must reach a hundredth of the image, 19.2 pixels at a width of 1920. The negated
    // form also drops a ratio that is not a number, as from 0 / 0.
    return !(width >= kMinSizeRatio && height >= kMinSizeRatio);
}

CorrStatus statusOf(double maxIoU) {
    // The limits belong to the higher class: 0.05 is touching and 0.2 is overlapped.
    if (maxIoU < kTouchingIoU) return CorrStatus::kIsolated;
    return maxIoU < kOverlappedIoU ? CorrStatus::kTouching : CorrStatus::kOverlapped;
}

void measureOverlaps(std::vector<Sighting>& people) {
    for (Sighting& one : people) {
        for (const Sighting& other : people) {
            // Compared with itself, a person would count as fully overlapped.
            if (&one != &other)
                one.max_iou = std::max(one.max_iou, util::BoxIoU(one.person.box, other.person.box));
        }
        one.status = statusOf(one.max_iou);
    }
}

/// A row for each person.
cv::Mat extractPersonFeatures(const cv::Mat& image, const std::vector<Sighting>& people, RoiReID* reid) {
    if (!reid) return cv::Mat::zeros(static_cast<int>(people.size()), kReIDFeatureLength, CV_32F);
    std::vector<cv::Rect2d> boxes;
    for (const Sighting& one : people)
        boxes.push_back(one.person.box);
    return ExtractUnitFeatures(image, boxes, *reid);
}

}  // namespace

void FilterDetections(std::vector<ObjectDetection>& dets, cv::Size image) {
    // Size is judged before cutting, so a large box that barely reaches into the image stays. The
    // second pass removes what has no pixels left.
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
        const cv::Mat feature = batch.person_feats.row(row);
        // A row of zeros means no feature, so `person_feat` stays empty. Otherwise it is a view
        // that shares its data with the matrix.
        if (cv::countNonZero(feature) > 0) batch.people[row].person_feat = feature;
    }
    return batch;
}

}  // namespace vexa::mot_frame
