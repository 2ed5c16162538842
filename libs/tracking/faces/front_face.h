#pragma once

#include "vision/detection/detector.h"

namespace vexa::face_recognition {

/// Whether a face with its 98 landmarks looks at the camera. One with fewer doesn't.
[[nodiscard]] bool IsFrontFace(const ObjectDetection& face);

}  // namespace vexa::face_recognition
