#pragma once

#include "tracking/controllers/faces/face_tracker.h"

namespace vexa {

/// Follows a person by the face alone.
class LongTermFaceTracker final : public FaceTracker {
public:
    explicit LongTermFaceTracker(std::shared_ptr<TrackerAlgorithm> tracker,
                                 const EngineFactory& engines = EngineFactory::real());

    int SetParameter(const std::string& path, const std::string& modelDirectory) override;
    /// The tracked box stays as it was until the first update.
    int Init(const cv::Mat& image, std::int64_t time, const cv::Rect2d& box,
             const std::string& targetClass) override;

private:
    [[nodiscard]] int loadEngines();
    cv::Rect2d faceAt(const cv::Mat&, const cv::Rect2d& place) override { return place; }
};

}  // namespace vexa
