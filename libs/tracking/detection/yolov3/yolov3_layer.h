#pragma once

#include <array>
#include <vector>

#include <opencv2/core/types.hpp>

#include "vision/tensors/feature_map.h"

namespace vexa {

/// Decodes one of the three outputs of a Yolov3 model. It never changes, so threads may share it.
class Yolov3Layer {
public:
    using Anchors = std::array<cv::Size2f, 3>;

    /// One entry in each list for each candidate.
    struct Candidates {
        std::vector<int> classes;
        std::vector<cv::Rect> boxes;
        std::vector<float> scores;
    };

    /// The layers 0, 1 and 2 have the strides 32, 16 and 8. An anchor's objectness must reach the threshold.
    Yolov3Layer(int classes, int layer, float threshold, const Anchors& anchors);

    /// Appends the candidates of a map of planes, in the pixels of an image of this size. False, with a line
    /// in the log, for a map with other channels than the layer's classes imply.
    [[nodiscard]] bool Decode(cv::Size image, const FeatureMap<float>& map, Candidates& candidates) const;

private:
    int classes_;
    float cellsPerPixel_;
    float threshold_;
    Anchors anchors_;
};

}  // namespace vexa
