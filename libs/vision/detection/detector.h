#pragma once

#include <string>
#include <vector>

#include <opencv2/core/mat.hpp>

#include "vision/detection/detector_config.h"
#include "vision/inference/model_description.h"

namespace vexa {

/// One thing that a detector has found. Places are in the image's pixels, and may lie outside it.
struct ObjectDetection {
    int class_id = 0;  ///< The index of `label` in the configuration's labels.
    std::string label;
    float score = 0;
    cv::Rect2d box;
    std::vector<float> class_scores;  ///< Of every class, from the models that tell them.
    std::vector<cv::Point2f> keypoints;
    std::vector<float> keypoint_scores;
    std::vector<float> feature;  ///< What it is recognised by, once an engine has extracted that.
    std::string attribute;       ///< Such as "adult", from the models that tell one.
    float attribute_score = 0;
    int tag = 0;  ///< For the caller's own use.
};

/// Finds things in an image. One thread at a time.
class Detector {
public:
    virtual ~Detector() = default;

    /// 0 when it is ready. It never changes.
    [[nodiscard]] virtual int GetStatus() const = 0;
    /// 0 x 0 for a detector that keeps the description of its model elsewhere, as those of Yolov8 do.
    [[nodiscard]] virtual cv::Size GetInputSize() const;
    [[nodiscard]] virtual DetectorConfig GetConfig() const { return settings_; }
    /// Appends what it finds in an image of bytes, BGR or BGRA. Returns 0, also when that is nothing; any
    /// other status leaves `results` as they were. Without `do_nms` a detector may leave overlapping
    /// candidates unsuppressed.
    [[nodiscard]] virtual int Detect(const cv::Mat& image, std::vector<ObjectDetection>& results,
                                     bool do_nms) = 0;
    /// For models with several kinds of results. Any other detector warns and returns -1.
    [[nodiscard]] virtual int MultiDetect(const cv::Mat& image,
                                          std::vector<std::vector<ObjectDetection>>& results, bool do_nms);

protected:
    util::ModelDescriptionRecord parameters_;
    DetectorConfig settings_;
};

/// The width and height of a model's first input; 0 x 0 when that isn't described as an image.
[[nodiscard]] cv::Size inputSizeOf(const util::ModelDescriptionRecord& model);

}  // namespace vexa
