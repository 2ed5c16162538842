/*
 * Turns the raw floats of a model's outputs into detections. `candidatesOf` transposes a table of
 * candidates into rows, from which `bestCandidates` makes a thresholded and suppressed choice,
 * while `allCandidates` keeps them all. For separate grids, `faultOfGrids` must have accepted the
 * shapes before `likelyCells` decodes the cells whose best class reaches a fixed threshold.
 */
#include "vision/detection/yolov8/yolov8_outputs.h"

#include <algorithm>
#include <cmath>

#include "vision/common/log.h"
#include "vision/detection/yolov8/yolov8_detection_config.h"

namespace vexa::camera {
namespace {

constexpr int kGridInputSize = 320;

float sigmoid(float logit) {
    return 1 / (1 + std::exp(-logit));
}

template <class... Values>
std::string gridFault(const char* format, Values... values) {
    return std::string("DynamicAutoEditDetect: ") + log_util::FormatMessage(format, values...).get();
}

/// The values of one cell lie a plane apart.
void gatherCell(const float* first, std::size_t planeSize, std::span<float> values) {
    // With 2100 candidates, value 2 of candidate 7 lies 2 * 2100 + 7 = 4207 floats from the start
    // of the data.
    for (std::size_t channel = 0; channel < values.size(); ++channel)
        values[channel] = first[channel * planeSize];
}

ObjectDetection detectionOfCell(std::span<const float> values, cv::Point2f anchor, float stride) {
    // The distances from the anchor to the four sides, in cells. With the anchor's x at 10.5, left
    // 2.5, right 3.5 and a stride of 8, the box starts at 64 and is 48 wide.
    const auto [left, top, right, bottom] = dfl_decode(values, 0);
    ObjectDetection detection{.box = {(anchor.x - left) * stride, (anchor.y - top) * stride,
                                      (left + right) * stride, (top + bottom) * stride}};
    const auto logits = values.subspan(kValuesOfBox);
    std::ranges::transform(logits, std::back_inserter(detection.class_scores), sigmoid);
    // The sigmoid keeps the order, so the greatest logit has the greatest score. This needs at
    // least one class, which `faultOfGrids` ensures.
    detection.class_id = static_cast<int>(std::ranges::max_element(logits) - logits.begin());
    detection.score = detection.class_scores[detection.class_id];
    return detection;
}

}  // namespace

std::optional<CandidateRows> candidatesOf(const Tensor& output, int leastValues) {
    const Shape& shape = output.shape;
    if (output.type != ElementType::Float || shape.size() != 3 || shape[0] != 1 || shape[1] < leastValues)
        return std::nullopt;
    // An output of 1 x 69 x 2100 becomes 2100 rows of 69 copied floats.
    CandidateRows rows(shape[2], std::vector<float>(shape[1]));
    for (std::size_t i = 0; i < rows.size(); ++i)
        gatherCell(output.data<float>() + i, rows.size(), rows[i]);
    return rows;
}

std::vector<ObjectDetection> bestCandidates(CandidateRows rows, const Yolov8DetectionConfig& config) {
    const auto decode = config.has_keypoints ? decode_keypoints : decode_boxes;
    // Rewrites `rows` in place; each row then starts with left, top, right, bottom and score.
    // Column 5 is the class, or the first keypoint's x in a model with keypoints.
    decode(rows, {.nms = config.nms_threshold, .score = config.score_threshold});
    const int keypoints = config.has_keypoints ? config.model_description->record.keypoint_num : 0;
    std::vector<ObjectDetection> detections;
    for (const std::vector<float>& row : rows) {
        ObjectDetection detection{.class_id = config.has_keypoints ? 0 : static_cast<int>(row[5]),
                                  .score = row[4],
                                  .box = {row[0], row[1], row[2] - row[0], row[3] - row[1]}};
        if (detection.class_id < std::ssize(config.labels))
            detection.label = config.labels[detection.class_id];
        for (int k = 0; k < keypoints; ++k) {
            detection.keypoints.emplace_back(row[5 + 3 * k], row[6 + 3 * k]);
            detection.keypoint_scores.push_back(row[7 + 3 * k]);
        }
        detections.push_back(std::move(detection));
    }
    return detections;
}

std::vector<ObjectDetection> allCandidates(const CandidateRows& rows) {
    std::vector<ObjectDetection> detections;
    for (const std::vector<float>& row : rows) {
        // Here a row starts with the centre and the size: 100, 50, 40, 20 gives a box at (80, 40).
        // Class and score keep their default of 0.
        detections.push_back({.box = {row[0] - row[2] * 0.5, row[1] - row[3] * 0.5, row[2], row[3]},
                              .class_scores = {row.begin() + 4, row.end()}});
    }
    return detections;
}

std::optional<std::string> faultOfGrids(const std::vector<std::vector<int>>& shapes) {
    constexpr int kGrids = kGridStrides.size();
    constexpr int kMostChannels = 256;
    constexpr int kMostCells = 10000;
    // The counts are tested first because the lines below index by them. Shapes after the third
    // are not looked at.
    if (shapes.size() < kGrids) return gridFault("output_shapes size %zu < 3", shapes.size());
    int cells = 0;
    for (int k = 0; k < kGrids; ++k) {
        if (shapes[k].size() < 4) return gridFault("output_shapes[%d] size %zu < 4", k, shapes[k].size());
        cells += shapes[k][2] * shapes[k][3];
    }
    const int channels = shapes[0][1];
    if (channels < 1 || channels > kMostChannels)
        return gridFault("invalid shape1=%d (expected 1~%d)", channels, kMostChannels);
    if (cells < 1 || cells > kMostCells)
        return gridFault("invalid shape2=%d (expected 1~%d)", cells, kMostCells);
    if (channels <= kValuesOfBox)
        return gridFault("shape1=%d <= box_meta_param_num=%d", channels, kValuesOfBox);
    for (int k = 0; k < kGrids; ++k) {
        const int side = kGridInputSize / kGridStrides[k];
        // A stride of 8 asks for 320 / 8 = 40 cells a side, and each grid must have as many
        // channels as the first.
        if (shapes[k] != std::vector{1, channels, side, side})
            return gridFault("output_shapes[%d] is not 1x%dx%dx%d", k, channels, side, side);
    }
    return std::nullopt;
}

std::vector<ObjectDetection> likelyCells(std::span<const Tensor* const> grids) {
    static const std::vector<cv::Point2f> anchors = make_anchors(kGridInputSize, 0.5f);
    static const std::vector<int> strides = make_stride_table(static_cast<int>(anchors.size()));
    // The logarithm of the odds p / (1 - p): 0.1111 / 1.1111 gives a score of about 0.1. Comparing
    // logits with this, about -2.197, spares the sigmoid for cells that are dropped.
    static const float leastLogit = std::log(0.11109877f);

    std::vector<ObjectDetection> detections;
    std::size_t anchor = 0;
    for (const Tensor* grid : grids) {
        const std::size_t cells = grid->shape[2] * grid->shape[3];
        std::vector<float> values(grid->shape[1]);
        // `anchor` runs on through all grids while `cell` starts anew: after a first grid of 1600
        // cells, the second begins at anchor 1600. So the grids must come in the order of the
        // anchors.
        for (std::size_t cell = 0; cell < cells; ++cell, ++anchor) {
            gatherCell(grid->data<float>() + cell, cells, values);
            if (*std::max_element(values.begin() + kValuesOfBox, values.end()) >= leastLogit)
                detections.push_back(detectionOfCell(values, anchors[anchor], strides[anchor]));
        }
    }
    return detections;
}

}  // namespace vexa::camera
