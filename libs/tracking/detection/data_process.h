#pragma once

#include <memory>

#include "tracking/detection/heads/base_head.h"
#include "tracking/detection/input_maker.h"
#include "vision/common/engine_type.h"

namespace vexa::mmdet {

/// The work on both sides of a network. It serves one frame at a time: a post-processing maps back what the
/// last pre-processing or `SetScale` did.
///
/// The post-processings give places in the frame's pixels and drop what lies wholly outside it or has a value
/// that isn't finite. They return 0, or 14 for outputs that don't fit the head, and then leave `results` as
/// they were.
class DataProcess {
public:
    /// Without `createHead` only the post-processings that are given a head may be called.
    DataProcess(const MMDetectionConfig& config, bool createHead, EngineType engine);

    /// 0 if it may be used, else -1.
    [[nodiscard]] int Init() const;

    [[nodiscard]] int PreProcess(const cv::Mat& frame, cv::Mat& input) {
        return inputMaker_.fit(frame, input);
    }
    [[nodiscard]] int PreProcessCornerPadding(const cv::Mat& frame, cv::Mat& input) {
        return inputMaker_.fitIntoCorner(frame, input);
    }
    /// For a caller who has made the input itself.
    void SetScale(cv::Size frame) { inputMaker_.place(frame); }

    [[nodiscard]] int PostProcess(cv::Size frame, const HeadOutputs& outputs, DecodeOptions options,
                                  Detections& results) {
        return PostProcessWithHead(frame, outputs, options, results, *head_);
    }
    [[nodiscard]] int PostProcessWithHead(cv::Size frame, const HeadOutputs& outputs, DecodeOptions options,
                                          Detections& results, BaseHead& head) const;
    [[nodiscard]] int PostProcessMultiHead(cv::Size frame, const HeadOutputs& outputs, int headIndex,
                                           DecodeOptions options, Detections& results);
    /// These two always append, class by class.
    [[nodiscard]] int PostProcessPerClass(cv::Size frame, const HeadOutputs& outputs, DecodeOptions options,
                                          Detections& results, int classCount) {
        return PostProcessPerClassWithHead(frame, outputs, options, results, classCount, *head_);
    }
    [[nodiscard]] int PostProcessPerClassWithHead(cv::Size frame, const HeadOutputs& outputs,
                                                  DecodeOptions options, Detections& results, int classCount,
                                                  BaseHead& head);

private:
    InputMaker inputMaker_;
    Names labels_;
    MMDetectionTask task_;
    std::shared_ptr<BaseHead> head_;
    bool lacksHead_ = false;
    std::vector<ClassCandidates> classes_;
};

[[nodiscard]] std::shared_ptr<DataProcess> CreateDataProcess(const MMDetectionConfig& config,
                                                             EngineType engine, bool createHead);

}  // namespace vexa::mmdet
