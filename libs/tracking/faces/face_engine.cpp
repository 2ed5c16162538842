/*
 * Turns a face's box into landmarks and a feature, and looks features up by name. Construction
 * opens the detector, the landmark model and the feature model in that order and stops at the
 * first that isn't ready. `Extract` passes the landmarks to the alignment and the aligned face to
 * the feature model. The database depends on none of these models, so its calls don't look at the
 * status.
 */
#include "tracking/faces/face_engine.h"

#include "tracking/configurations/config.h"
#include "tracking/faces/face_alignment.h"
#include "tracking/faces/landmarks_context.h"
#include "vision/common/log.h"
#include "vision/common/status.h"

namespace vexa::face_recognition {
namespace {

// Stands for a failure of any of the three models; the model's own code isn't kept.
constexpr int kInitFailed = -1;

mmdet::MMDetectionConfig detectorConfig(const FaceEngineConfig& faces) {
    mmdet::MMDetectionConfig config(faces.detect_model_type, faces.detect_model_subtype,
                                    faces.detect_model_version);
    config.post_process.candidate_limit = 1000;
    config.post_process.score_threshold = faces.detect_score_threshold;
    config.post_process.max_per_class = 30;
    config.mnn_config.precision = util::MNNPrecision::Low;
    return config;
}

FeatureExtractorConfig extractorConfig(const FaceEngineConfig& faces) {
    FeatureExtractorConfig config(faces.feature_model_type);
    config.mnn_config.precision = util::MNNPrecision::Low;
    return config;
}

}  // namespace

FaceEngine::FaceEngine(const FaceEngineConfig& config, EngineType engine, EngineType landmarkEngine,
                       const EngineFactory& factory)
    : config_(config), database_(config.feature_dim) {
    // The guard gets the address of `status_`, because the code is known only after `Init`
    // returns.
    const log_util::LogGuard guard(__FILE_NAME__, &status_);
    status_ = Init(engine, landmarkEngine, factory);
}

int FaceEngine::Init(EngineType engine, EngineType landmarkEngine, const EngineFactory& factory) {
    detector_ = factory.makeDetector(config_.detect_model_path, detectorConfig(config_), engine);
    // Returning here leaves `landmarks_` and `extractor_` null, so nothing may use them without
    // checking the status.
    if (detector_->GetStatus() != status::kOk) return kInitFailed;

    // The empty braces give the default landmark configuration, whose description has 98 points,
    // one of the counts that the alignment accepts.
    landmarks_ = factory.makeLandmarks(config_.landmark_model_path, {}, landmarkEngine);
    if (landmarks_->GetStatus() != status::kOk) {
        VEXA_LOG_E("land marker init failed");
        return kInitFailed;
    }
    extractor_ = factory.makeFeatureExtractor(config_.feature_model_path, extractorConfig(config_), engine);
    if (extractor_->GetStatus() != status::kOk) {
        VEXA_LOG_E("feat mmodel init failed");
        return kInitFailed;
    }
    return status::kOk;
}

int FaceEngine::Extract(const cv::Mat& image, ObjectDetection& face) {
    // Clearing comes before the status check, so that an engine that isn't ready doesn't leave an
    // earlier result in the face either.
    face.keypoints.clear();
    face.feature.clear();
    if (status_ != status::kOk) return status_;

    face_attr::Landmarks points;
    if (const int result = landmarks_->DetectInBox(image, face.box, points)) return result;
    cv::Mat aligned;
    if (const int result = face_attr::FaceAlignment::Align(image, points, aligned)) return result;
    FeatureExtractor::Features features;
    if (const int result = extractor_->Extract(aligned, features)) return result;
    // A successful call may still bring an empty list, and `front()` below needs an entry.
    if (features.empty()) return status::kNoOutput;

    // The results are moved in only after every step has worked, so a face never has new landmarks
    // without a feature.
    face.keypoints = std::move(points);
    face.feature = std::move(features.front());
    return status::kOk;
}

SearchResult FaceEngine::Search(const Feature& query) const {
    SearchResult result;
    database_.Search(query, result);
    // Only the name is replaced; the score stays for the caller. With a threshold of 0.3, a score
    // of 0.25 loses its name, while one equal to the threshold keeps it.
    if (result.score < config_.recognition_threshold) result.name = kUnknownFace;
    return result;
}

}  // namespace vexa::face_recognition
