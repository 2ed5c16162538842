#pragma once

#include "tracking/controllers/faces/face_tracker.h"

namespace vexa {

/// Follows a person by the head, and knows the person by the face.
class OrqFaceTracker final : public FaceTracker {
public:
    explicit OrqFaceTracker(std::shared_ptr<TrackerAlgorithm> tracker,
                            const EngineFactory& engines = EngineFactory::real());

    int SetParameter(const std::string& path, const std::string& modelDirectory) override;
    /// The tracked box is then that of the head in the given one, if there is one.
    int Init(const cv::Mat& image, std::int64_t time, const cv::Rect2d& box,
             const std::string& targetClass) override;

private:
    [[nodiscard]] int loadEngines();
    cv::Rect2d faceAt(const cv::Mat& image, const cv::Rect2d& head) override;
};

}  // namespace vexa
