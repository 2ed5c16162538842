#pragma once

#include <vector>

#include "tracking/detection/feature_maps.h"
#include "vision/detection/detector.h"

namespace vexa::mmdet {

using Detections = std::vector<ObjectDetection>;

/// What a head reads.
struct HeadOutputs {
    FeatureMaps cls;
    FeatureMaps reg;
    FeatureMaps extra;  ///< Objectness, attributes or key points, for the heads that have them.
};

struct DecodeOptions {
    /// The detections that survive the suppression replace the caller's list, best first. Otherwise all
    /// candidates are appended to it.
    bool do_nms = true;
    bool horizontal_wrap = false;  ///< The frame's left and right edges meet.
};

/// The candidates of one class.
struct ClassCandidates {
    std::vector<cv::Rect2d> boxes;
    std::vector<float> scores;
    std::vector<int> kept;  ///< Indices into the two.
};

/// Turns a model's outputs into detections, in the pixels of the model's input. One thread at a time.
///
/// A head overrides one of the three operations; the others write nothing. Each returns false, with one line
/// in the log and nothing written, for outputs that have other shapes than the head's parameters imply.
class BaseHead {
public:
    virtual ~BaseHead() = default;

    [[nodiscard]] virtual bool GetMultiHeadBboxes(const HeadOutputs&, int /*head*/, Detections&,
                                                  bool /*do_nms*/) {
        return true;
    }
    [[nodiscard]] virtual bool GetDetections(const HeadOutputs&, Detections&, DecodeOptions) { return true; }
    /// The caller gives an empty entry for each class that it wants.
    [[nodiscard]] virtual bool GetBboxes(const HeadOutputs&, bool /*do_nms*/, std::vector<ClassCandidates>&) {
        return true;
    }
};

}  // namespace vexa::mmdet
