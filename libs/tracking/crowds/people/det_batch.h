#pragma once

#include <vector>

#include <opencv2/core/mat.hpp>

#include "vision/detection/detector.h"

namespace vexa {

class RoiReID;

namespace mot_frame {

/// How much a detection overlaps the others of its frame.
enum class CorrStatus {
    kIsolated = 1,
    kTouching = 2,
    kOverlapped = 3,
    kPredicted = 4,  ///< There was no detection: the place is a guess.
};

/// A person in one frame. Features are rows of unit length, and empty if there are none.
struct Sighting {
    ObjectDetection person;
    double max_iou = 0;  ///< With any other person of the frame.
    CorrStatus status = CorrStatus::kIsolated;
    cv::Mat person_feat;
    cv::Mat face_feat;
};

/// The people of one frame.
struct DetBatch {
    std::vector<Sighting> people;
    cv::Mat person_feats;  ///< A row for each of them, of zeros where there is no feature.
};

/// Drops detections that are tiny or show nothing of the image, and cuts the others to the image.
void FilterDetections(std::vector<ObjectDetection>& dets, cv::Size image);

/// Their boxes are inside the image. Without `reid`, or when it fails, nobody has a feature.
[[nodiscard]] DetBatch MakeDetBatch(const cv::Mat& image, std::vector<ObjectDetection> dets, RoiReID* reid);

}  // namespace mot_frame
}  // namespace vexa
