/*
 * Prepares the inherited tracker and feeds it: `CreateTracker` keeps the engines, and `Update`
 * turns an image's detections into a batch with looks for `Follow`.
 */
#include "tracking/crowds/people/orq_person_mot_wrapper.h"

#include "tracking/crowds/people/front_faces.h"
#include "vision/common/log.h"

namespace vexa {

int OrqPersonMotWrapper::CreateTracker(const mot_frame::MotFrameConfig& config,
                                       const std::shared_ptr<Detector>& detector,
                                       std::shared_ptr<RoiReID> reid,
                                       std::shared_ptr<face_recognition::FaceEngine> faceEngine) {
    SetConfig(config);
    // The detector is only checked, not kept. The configuration is already set when a check fails,
    // but the engines aren't.
    if (!detector) {
        VEXA_LOG_E("MotFrameTracker: Failed to create person detector.");
        return 1;
    }
    if (!reid) {
        VEXA_LOG_E("MotFrameTracker Failed to create re-id context.");
        return 1;
    }
    reid_ = std::move(reid);
    faceEngine_ = std::move(faceEngine);
    return 0;
}

void OrqPersonMotWrapper::Update(const cv::Mat& image, std::vector<ObjectDetection> people,
                                 const std::vector<ObjectDetection>& faces, int frame) {
    mot_frame::FilterDetections(people, image.size());
    mot_frame::DetBatch batch = mot_frame::MakeDetBatch(image, std::move(people), reid_.get());
    // Adds to the people of the finished batch, so it has to stand between `MakeDetBatch` and
    // `Follow`. Without a face engine `faces` goes unused.
    if (faceEngine_) mot_frame::ExtractFrontFaceFeatures(image, faces, *faceEngine_, batch.people);
    Follow(frame, batch, image.size());
}

}  // namespace vexa
