/*
 * Builds the small configuration and feature maps that the tests decode, and prints finds as text
 * to compare. The grids of `smallMaps` fit the input size and strides of `smallConfig`, so the two
 * must be changed together.
 */
#pragma once

#include <gmock/gmock.h>
#include <opencv2/core.hpp>

#include "tracking/configurations/config.h"
#include "tracking/detection/heads/base_head.h"

/// A configuration for an input of 32 x 16 with the classes "a" and "b". Its grids are 4 x 2 and 2 x 1.
inline vexa::mmdet::MMDetectionConfig smallConfig(vexa::mmdet::HeadParam head, bool centred = true) {
    using namespace vexa::mmdet;
    // Mean and factor differ per colour, so that mixed-up channels change the result.
    MMDetectionModelInfo model;
    model.input_shapes = {{1, 3, 16, 32}};
    model.mean = {1, 2, 3};
    model.norm = {1, 0.5f, 0.25f};
    model.fuse_preprocess = centred;
    model.pad_value = 114;
    const auto description = std::make_shared<MMDetectionModelDescription>();
    description->SetInfo(model);

    MMDetectionConfig config(MMDetectionTask::kPerson, 0, "");
    config.description = description;
    config.head_param = std::move(head);
    // Replaces whatever strides the given head came with.
    config.head_param.strides = {8, 16};
    config.labels = {"a", "b"};
    return config;
}

/// Values for the channels of one cell, from `channel` on.
struct Planted {
    int level, cell, channel;
    std::vector<float> values;
};

inline vexa::mmdet::FeatureMaps smallMaps(int channels, float rest,
                                          const std::vector<Planted>& planted = {}) {
    vexa::mmdet::FeatureMaps maps;
    for (const int level : {0, 1}) {
        const int rows = 2 >> level;
        const int cells = 2 * rows * rows;
        std::vector<float> values(channels * cells, rest);
        // A value lands at (channel + i) x cells + cell: channel 3 of cell 1 in level 0 is 3 x 8 +
        // 1 = 25. The planted channels must lie within `channels`, as the index is not checked.
        for (const Planted& each : planted) {
            for (int i = 0; each.level == level && i < std::ssize(each.values); ++i)
                values[(each.channel + i) * cells + each.cell] = each.values[i];
        }
        // `values` ends with this pass while the map is returned, so a map that merely pointed at
        // this memory could not be used here.
        const vexa::Tensor tensor{.shape = {1, channels, rows, 2 * rows},
                                  .memory = std::as_writable_bytes(std::span(values))};
        maps.push_back(std::make_shared<vexa::MNNFeatureMap>(tensor, true));
    }
    return maps;
}

/// Each as "label score x y w h", and then its key points.
inline std::vector<std::string> linesOf(const vexa::mmdet::Detections& detections) {
    std::vector<std::string> lines;
    for (const vexa::ObjectDetection& each : detections) {
        // %g keeps six significant digits, hence 455.385 in the expected lines.
        lines.push_back(cv::format("%s %.2f %g %g %g %g", each.label.c_str(), each.score, each.box.x,
                                   each.box.y, each.box.width, each.box.height));
        for (const cv::Point2f point : each.keypoints)
            lines.back() += cv::format(" (%g %g)", point.x, point.y);
    }
    return lines;
}
