#include "tracking/controllers/faces/known_face.h"

#include <algorithm>
#include <cmath>

#include "tracking/geometry/boxes.h"
#include "vision/common/status.h"

namespace vexa {

std::optional<ObjectDetection> ReadFace(face_recognition::FaceEngine& engine, const cv::Mat& image,
                                        const cv::Rect2d& box) {
    ObjectDetection face{.box = clippedTo(box, image.size())};
    if (face.box.empty() || engine.Extract(image, face) != status::kOk) return std::nullopt;
    const bool isFinite = std::ranges::all_of(face.feature, [](float value) { return std::isfinite(value); });
    return isFinite ? std::optional(face) : std::nullopt;
}

void KnownFace::Add(const face_recognition::Feature& feature) {
    constexpr std::size_t kMost = 8;
    constexpr int kForgotten = 4;
    features_.push_back(feature);
    if (features_.size() > kMost) features_.erase(features_.begin() + kForgotten);
}

float KnownFace::LikenessTo(const face_recognition::Feature& feature,
                            const face_recognition::FaceEngine& engine) const {
    float likeness = 0;
    for (const face_recognition::Feature& known : features_)
        likeness = std::max(likeness, engine.Similarity(feature, known));
    return likeness;
}

}  // namespace vexa
