#include "tracking/configurations/config.h"

#include "tracking/configurations/custom_config.h"
#include "tracking/configurations/task_table.h"
#include "vision/common/log.h"

namespace vexa::mmdet {
namespace {

void applyTask(const TaskRow& row, MMDetectionConfig& config) {
    const DetectionLabelTables tables = InitDetectionLabelTables();
    if (row.labels) config.labels = tables.*row.labels;
    if (row.labelsOfHeads) config.multi_labels = tables.*row.labelsOfHeads;
    config.mnn_config.precision = row.precision;
    if (row.scoreThreshold) config.post_process.score_threshold = *row.scoreThreshold;
}

}  // namespace

MMDetectionConfig::MMDetectionConfig(MMDetectionTask task, int aspectRatio, const std::string& wantedVersion)
    : task(task) {
    const auto described = std::make_shared<MMDetectionModelDescription>();
    description = described;
    const TaskRow* row = findTask(task);
    if (!row) {
        VEXA_LOG_E("invalid task: %d", static_cast<int>(task));
        return;
    }
    applyTask(*row, *this);

    CustomConfig model(row->family, aspectRatio, wantedVersion);
    const int result = row->family.multiHead ? model.MultiFill(*described, multi_head_params)
                                             : model.Fill(*described, head_param);
    if (result != 0) return;
    version = model.version;
    VEXA_LOG(LOG_V, 5, "model version: %s", version.c_str());
}

const Names* MMDetectionConfig::GetMultiLabels(int head) const {
    static const Names none;
    return head >= 0 && head < std::ssize(multi_labels) ? &multi_labels[head] : &none;
}

}  // namespace vexa::mmdet
