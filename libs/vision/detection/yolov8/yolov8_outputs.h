#pragma once

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "vision/detection/detect_util.h"
#include "vision/detection/detector.h"
#include "vision/tensors/tensor.h"

/// From the outputs of the Yolov8 models to detections, whose places are in the pixels of the network's
/// input.
namespace vexa::camera {

struct Yolov8DetectionConfig;

/// The columns of an output of 1 x values x candidates floats. Nothing for another shape, or too few values.
[[nodiscard]] std::optional<CandidateRows> candidatesOf(const Tensor& output, int leastValues);

/// The best candidates of a model of boxes, or of boxes with keypoints.
[[nodiscard]] std::vector<ObjectDetection> bestCandidates(CandidateRows rows,
                                                          const Yolov8DetectionConfig& config);

/// Every candidate, with the scores of all its classes but no class of its own.
[[nodiscard]] std::vector<ObjectDetection> allCandidates(const CandidateRows& rows);

/// Why a model with these output shapes isn't one of three grids over an input of 320 x 320.
[[nodiscard]] std::optional<std::string> faultOfGrids(const std::vector<std::vector<int>>& shapes);
/// Every cell of three such grids whose best class has a score of about 0.1 or more, also cells that show the
/// same thing.
[[nodiscard]] std::vector<ObjectDetection> likelyCells(std::span<const Tensor* const> grids);

}  // namespace vexa::camera
