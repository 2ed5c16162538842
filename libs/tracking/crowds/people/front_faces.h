#pragma once

#include <vector>

#include "tracking/crowds/people/det_batch.h"

namespace vexa {

namespace face_recognition {
class FaceEngine;
}

namespace mot_frame {

/// Gives their features to the people whose faces look at the camera. A face that may belong to several
/// people is nobody's, and who may have several faces has none.
void ExtractFrontFaceFeatures(const cv::Mat& image, const std::vector<ObjectDetection>& faces,
                              face_recognition::FaceEngine& engine, std::vector<Sighting>& people);

}  // namespace mot_frame
}  // namespace vexa
