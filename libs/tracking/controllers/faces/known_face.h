#pragma once

#include <optional>
#include <vector>

#include "tracking/faces/face_engine.h"

namespace vexa {

/// The face in a box, with its landmarks and its feature. Nothing if the engine can't make it out.
[[nodiscard]] std::optional<ObjectDetection> ReadFace(face_recognition::FaceEngine& engine,
                                                      const cv::Mat& image, const cv::Rect2d& box);

/// One person's face, by up to eight features.
class KnownFace {
public:
    [[nodiscard]] bool isEmpty() const { return features_.empty(); }
    /// Beyond eight, the fifth is forgotten: the first four stay for good.
    void Add(const face_recognition::Feature& feature);
    /// How much a face is like the most similar of the known ones, from 0 to 1.
    [[nodiscard]] float LikenessTo(const face_recognition::Feature& feature,
                                   const face_recognition::FaceEngine& engine) const;

private:
    std::vector<face_recognition::Feature> features_;  ///< The oldest comes first.
};

}  // namespace vexa
