#pragma once

#include <functional>
#include <string>
#include <vector>

#include "tracking/configurations/model_info.h"
#include "tracking/detection/heads/base_head.h"
#include "tracking/detection/heads/cell.h"

namespace vexa::mmdet {

/// Empty for an index without a name.
[[nodiscard]] std::string nameAt(const Names& names, int index);

/// What a head collects from one frame, and the way from there to detections. Its lists keep their memory
/// from frame to frame.
class Candidates {
public:
    /// Adds to a detection what only the kept ones are worth decoding.
    using Completion = std::function<void(ObjectDetection&, const Place&)>;

    Candidates(DetectorConfig settings, Names labels, int inputWidth)
        : settings_(std::move(settings)), labels_(std::move(labels)), inputWidth_(inputWidth) {}

    void restart(bool do_nms);
    /// False for a score that the suppression would drop anyway.
    [[nodiscard]] bool wants(float score) const { return !suppresses_ || score > settings_.score_threshold; }
    /// Passes over a score or a box that isn't finite.
    void add(const Place& place, int classId, float score, const cv::Rect2d& box);

    /// The indices of those that survive the suppression, or of all. A head may change them further.
    std::vector<int>& select();
    /// Writes the selected ones, as `DecodeOptions::do_nms` tells.
    void deliver(Detections& results, const Completion& complete = {}) const;

    [[nodiscard]] int classOf(int index) const { return classes_[index]; }
    [[nodiscard]] const cv::Rect2d& boxOf(int index) const { return boxes_[index]; }

private:
    DetectorConfig settings_;
    Names labels_;
    int inputWidth_;
    bool suppresses_ = true;
    std::vector<Place> places_;
    std::vector<int> classes_;
    std::vector<float> scores_;
    std::vector<cv::Rect2d> boxes_;
    std::vector<int> selected_;
};

}  // namespace vexa::mmdet
