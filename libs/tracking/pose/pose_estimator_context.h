#pragma once

#include <memory>
#include <string>
#include <vector>

#include <opencv2/core/mat.hpp>

#include "tracking/engines/engine_context.h"
#include "vision/inference/engine_config.h"
#include "vision/inference/model_description.h"

namespace vexa {

struct PoseEstimatorModelDescription final : util::PlainModelDescription {
    PoseEstimatorModelDescription();
};

struct PoseEstimatorConfig {
    util::MNNConfig mnn_config;
    int model_id = 0;  ///< Unless it is 0, the model's file is checked against this id before it is loaded.
    std::shared_ptr<const PoseEstimatorModelDescription> description =
        std::make_shared<PoseEstimatorModelDescription>();
};

/// Finds the joints of one person. One thread at a time.
class PoseEstimator {
public:
    virtual ~PoseEstimator() = default;

    /// 0 when it is ready. It never changes.
    [[nodiscard]] virtual int GetStatus() const = 0;
    /// Appends x, y and score of each joint; a failure appends nothing. The image is BGR or BGRA in bytes: an
    /// empty one gives 2, any other 3. The box may reach out of it, but one without any extent gives 150.
    [[nodiscard]] virtual int Estimate(const cv::Mat& image, const cv::Rect2d& box,
                                       std::vector<cv::Point3f>& keypoints) = 0;
};

class PoseEstimatorContext final : public EngineContext<PoseEstimator> {
public:
    PoseEstimatorContext(const std::string& modelPath, const PoseEstimatorConfig& config,
                         EngineType engineType);

    int Estimate(const cv::Mat& image, const cv::Rect2d& box, std::vector<cv::Point3f>& keypoints) override {
        return forward(&PoseEstimator::Estimate, image, box, keypoints);
    }
};

}  // namespace vexa
