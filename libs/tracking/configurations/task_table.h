#pragma once

#include <optional>
#include <vector>

#include "tracking/configurations/models/model_row.h"
#include "tracking/configurations/task.h"
#include "vision/detection/detection_label_tables.h"
#include "vision/inference/engine_config.h"

namespace vexa::mmdet {

/// The model that does a task, and how it is run.
struct TaskRow {
    MMDetectionTask task;
    const models::Family& family;
    DetectionLabelTables::Labels DetectionLabelTables::*labels;  ///< Null for a model with several heads.
    util::MNNPrecision precision;
    std::optional<float> scoreThreshold;
    std::vector<DetectionLabelTables::Labels> DetectionLabelTables::*labelsOfHeads = nullptr;
};

/// Null for a number that is no task.
[[nodiscard]] const TaskRow* findTask(MMDetectionTask task);

}  // namespace vexa::mmdet
