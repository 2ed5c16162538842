#pragma once

#include <memory>
#include <string>

#include "tracking/configurations/config.h"
#include "tracking/detection/heads/base_head.h"
#include "vision/common/engine_type.h"
#include "vision/detection/detector.h"

namespace vexa::status {
inline constexpr int kDetectorNotBuilt = 0x000B0006;  ///< No such engine, or settings that can't be used.
inline constexpr int kWrongDetectorConfig = 0x000B0010;
}  // namespace vexa::status

namespace vexa::mmdet {

class DataProcess;
class MMDetector;

/// The detector for every model that an MMDetectionConfig describes. If its status isn't 0, it answers every
/// frame with that status.
class MMDetectionContext final : public Detector {
public:
    /// `horizontal_wrap` says that the left and right edges of the frames meet.
    MMDetectionContext(const std::string& modelPath, const MMDetectionConfig& config, EngineType engine,
                       bool horizontal_wrap = false);

    int GetStatus() const override { return status_; }
    /// For a model with one head. Boxes are cut to the frame.
    int Detect(const cv::Mat& frame, Detections& results, bool do_nms) override;
    /// For a model with several heads. Replaces `results` by one list for each; if a head fails, the lists of
    /// those before it remain.
    int MultiDetect(const cv::Mat& frame, std::vector<Detections>& results, bool do_nms) override;

private:
    int build(const std::string& modelPath, const MMDetectionConfig& config);
    int PreProcess(const cv::Mat& frame);
    int Infer();
    int PostProcess(cv::Size frame, Detections& results, bool do_nms);
    int postProcessEachHead(cv::Size frame, std::vector<Detections>& results, bool do_nms);
    int fetch(HeadOutputs& outputs) const;

    MMDetectionModelInfo description_;
    EngineType engine_;
    MMDetectionTask task_;
    HeadType headType_;
    int classCount_;
    bool wraps_;
    int status_ = 0;
    std::shared_ptr<MMDetector> backend_;
    std::shared_ptr<DataProcess> dataProcess_;
    cv::Mat input_;  ///< Kept for its memory.
};

}  // namespace vexa::mmdet
