#pragma once

#include <memory>
#include <vector>

#include "tracking/crowds/people/mot_frame_tracker.h"

namespace vexa {

class RoiReID;
namespace face_recognition {
class FaceEngine;
}

/// Gives people in a video ids that they keep, also when they were away for a while: it knows them by their
/// places and by their looks. One thread at a time.
class OrqPersonMotWrapper : public mot_frame::MotFrameTracker {
public:
    /// Once, before the first `Update`. Returns 0, or 1 if an engine is missing. The detector is the caller's
    /// own. With a face engine, lost people are also recognised by their faces.
    [[nodiscard]] int CreateTracker(const mot_frame::MotFrameConfig& config,
                                    const std::shared_ptr<Detector>& detector, std::shared_ptr<RoiReID> reid,
                                    std::shared_ptr<face_recognition::FaceEngine> faceEngine = nullptr);

    /// Takes the people and the faces that were detected in an image. Frame numbers never go back.
    void Update(const cv::Mat& image, std::vector<ObjectDetection> people,
                const std::vector<ObjectDetection>& faces, int frame);

private:
    std::shared_ptr<RoiReID> reid_;
    std::shared_ptr<face_recognition::FaceEngine> faceEngine_;
};

}  // namespace vexa
