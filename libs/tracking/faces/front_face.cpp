#include "tracking/faces/front_face.h"

#include <cmath>

#include "tracking/geometry/boxes.h"

namespace vexa::face_recognition {
namespace {

// Landmarks.
constexpr std::size_t kNoseTip = 54;
constexpr std::size_t kLeftPupil = 96;
constexpr std::size_t kRightPupil = 97;

/// How far a place is from the nearer end of a distance, as a share of it.
float fromNearerEnd(float share) {
    return share < 0.5f ? share : 1 - share;
}

}  // namespace

bool IsFrontFace(const ObjectDetection& face) {
    if (face.keypoints.size() <= kRightPupil) return false;
    const float right = face.keypoints[kRightPupil].x;
    const float apart = right - face.keypoints[kLeftPupil].x;
    const float scale = std::abs(apart) + 1;
    const auto centre = static_cast<float>(centreOf(face.box).x);
    return fromNearerEnd(std::abs(right - face.keypoints[kNoseTip].x) / scale) > 0.35 &&
           fromNearerEnd(std::abs(right - centre) / scale) > 0.2 &&
           static_cast<float>(apart / face.box.width) > 0.4;
}

}  // namespace vexa::face_recognition
