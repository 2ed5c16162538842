#pragma once

#include <string>
#include <vector>

#include <opencv2/core/mat.hpp>

#include "tracking/engines/engine_context.h"
#include "tracking/faces/landmarks_config.h"

namespace vexa::face_attr {

using Landmarks = std::vector<cv::Point2f>;

struct FaceRecord {
    cv::Rect2d box;
    Landmarks landmarks;
};

/// Finds the 98 landmarks of a face and appends them to a list; a failure appends nothing. Images are BGR or
/// BGRA in bytes: an empty one gives 2, any other 3. One thread at a time.
class PFLDLandmarks {
public:
    virtual ~PFLDLandmarks() = default;

    /// 0 when it is ready. It never changes.
    [[nodiscard]] virtual int GetStatus() const = 0;
    [[nodiscard]] int Detect(const cv::Mat& image, FaceRecord& face) {
        return DetectInBox(image, face.box, face.landmarks);
    }
    /// For a picture that shows just the face. The points are in its pixels, or else from 0 to 1.
    [[nodiscard]] virtual int DetectCrop(const cv::Mat& face, Landmarks& points, bool toPixels) = 0;
    /// The points are in the image's pixels. A box that is empty or not wholly inside the image gives 150.
    [[nodiscard]] virtual int DetectInBox(const cv::Mat& image, const cv::Rect2d& box, Landmarks& points) = 0;
};

class LandmarksContext final : public EngineContext<PFLDLandmarks> {
public:
    LandmarksContext(const std::string& modelPath, const LandmarksConfig& config, EngineType engineType);

    int DetectCrop(const cv::Mat& face, Landmarks& points, bool toPixels) override {
        return forward(&PFLDLandmarks::DetectCrop, face, points, toPixels);
    }
    int DetectInBox(const cv::Mat& image, const cv::Rect2d& box, Landmarks& points) override {
        return forward(&PFLDLandmarks::DetectInBox, image, box, points);
    }
};

}  // namespace vexa::face_attr
