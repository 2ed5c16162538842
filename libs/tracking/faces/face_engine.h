#pragma once

#include <memory>
#include <string>

#include "tracking/configurations/task.h"
#include "tracking/engine_factory.h"
#include "tracking/faces/simple_database.h"
#include "tracking/features/feature_extractor_context.h"
#include "vision/detection/detector.h"

namespace vexa::face_recognition {

/// The name that a search gives when no known face is alike enough. Callers compare with this spelling.
inline constexpr char kUnknownFace[] = "unkown";

struct FaceEngineConfig {
    int feature_dim = 256;  ///< The number of values by which two features are compared.
    mmdet::MMDetectionTask detect_model_type = mmdet::MMDetectionTask::kFaceAmbarella;
    FeatureKind feature_model_type = FeatureKind::Face;
    int detect_model_subtype = 0;        ///< The detector's aspect-ratio code.
    float recognition_threshold = 0.3f;  ///< The least score at which a search names a face.
    float detect_score_threshold = 0.85f;
    std::string detect_model_version;  ///< Empty for the task's release version.
    std::string detect_model_path;
    std::string feature_model_path;
    std::string landmark_model_path;
};

/// Turns faces into features, and knows features by name. One thread at a time.
class FaceEngine {
public:
    /// `engine` runs the detector and the feature's model. The factory is used only while this runs.
    FaceEngine(const FaceEngineConfig& config, EngineType engine, EngineType landmarkEngine,
               const EngineFactory& factory = EngineFactory::real());

    /// 0 when all three models are ready, else -1. The calls on the database work either way.
    [[nodiscard]] int GetStatus() const { return status_; }

    /// Replaces the face's `keypoints` by the 98 landmarks in its box, and its `feature`. The first step that
    /// fails leaves both empty and gives its code.
    [[nodiscard]] int Extract(const cv::Mat& image, ObjectDetection& face);

    int Insert(const std::string& name, const Feature& feature) { return database_.Insert(name, feature); }
    int Delete(const std::string& name) { return database_.Delete(name); }
    int Register(const std::string& name, const Feature& feature) {
        return database_.Register(name, feature);
    }
    /// The best match with its score. Below the threshold its name is `kUnknownFace`.
    [[nodiscard]] SearchResult Search(const Feature& query) const;
    /// The score that a search gives to the one feature for the other.
    [[nodiscard]] float Similarity(const Feature& a, const Feature& b) const {
        return database_.Similarity(a, b);
    }

private:
    int Init(EngineType engine, EngineType landmarkEngine, const EngineFactory& factory);

    FaceEngineConfig config_;
    int status_ = 0;
    std::shared_ptr<Detector> detector_;
    std::shared_ptr<face_attr::PFLDLandmarks> landmarks_;
    std::shared_ptr<FeatureExtractor> extractor_;
    SimpleDatabase database_;
};

}  // namespace vexa::face_recognition
