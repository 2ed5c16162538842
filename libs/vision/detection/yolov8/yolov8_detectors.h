#pragma once

#include <memory>
#include <string>

#include "vision/detection/detect_util.h"
#include "vision/detection/detector.h"
#include "vision/detection/yolov8/yolov8_detection_config.h"

namespace vexa {
struct Tensor;
namespace util {
class MNNPipeline;
class OrtPipeline;
}  // namespace util
}  // namespace vexa

namespace vexa::camera {

/// All of a Yolov8 detector but its engine. Beside the pipeline's statuses, `Detect` gives 2 for an empty
/// image, 3 for one of neither three nor four channels, 14 for a model of other shapes than its task needs,
/// and 28 for one that lacks an output.
class Yolov8Detector : public Detector {
public:
    int GetStatus() const override { return status_; }
    int Detect(const cv::Mat& image, std::vector<ObjectDetection>& results, bool do_nms) override;

protected:
    explicit Yolov8Detector(const Yolov8DetectionConfig& config) : config_(config) {}

    /// Fills the input of this name from planes of floats, and runs the model.
    [[nodiscard]] virtual int infer(const cv::Mat& planes, const std::string& input) = 0;
    /// Null when the model has no such output.
    [[nodiscard]] virtual const Tensor* output(const std::string& name) const = 0;
    /// Logs why an image or a model is refused, at the engine's level.
    virtual void complain(const std::string& reason) const = 0;

    int status_ = 0;

private:
    using Detections = std::vector<ObjectDetection>;

    int DynamicAutoEditDetect(const cv::Mat& image, Detections& results);
    int run(cv::Mat image, Placement& placement);
    int findOutput(std::size_t index, const Tensor*& tensor) const;
    int readCandidates(int leastValues, CandidateRows& rows) const;
    int readEveryCandidate(Detections& found) const;
    int readGrids(Detections& found) const;
    const Yolov8ModelRecord& model() const { return config_.model_description->record; }

    Yolov8DetectionConfig config_;
};

class MNNYolov8Detector final : public Yolov8Detector {
public:
    MNNYolov8Detector(const std::string& modelPath, const Yolov8DetectionConfig& config);

private:
    int infer(const cv::Mat& planes, const std::string& input) override;
    const Tensor* output(const std::string& name) const override;
    void complain(const std::string& reason) const override;

    std::shared_ptr<util::MNNPipeline> pipeline_;
};

class ORTYolov8Detector final : public Yolov8Detector {
public:
    ORTYolov8Detector(const std::string& modelPath, const Yolov8DetectionConfig& config);

private:
    int infer(const cv::Mat& planes, const std::string& input) override;
    const Tensor* output(const std::string& name) const override;
    void complain(const std::string& reason) const override;

    std::shared_ptr<util::OrtPipeline> pipeline_;  ///< Null when the engine has refused the model.
};

}  // namespace vexa::camera
