/*
 * Turns a task and a version id into the settings of a Yolov8 detector. A constant table, indexed
 * by the task's number, tells how to make the model's config, which labels apply and whether there
 * are keypoints. The constructor copies these settings and then has the config fill the shared
 * description.
 */
#include "vision/detection/yolov8/yolov8_detection_config.h"

#include <array>

#include "vision/common/log.h"
#include "vision/detection/detection_label_tables.h"

namespace vexa::camera {
namespace {

using Tables = DetectionLabelTables;

struct TaskEntry {
    std::unique_ptr<CustomConfig> (*makeConfig)(const std::string& version);
    // A pointer to a member names a table without needing the tables themselves, so `kTasks` can
    // be constexpr.
    Tables::Labels Tables::*labels;
    bool hasKeypoints = false;
};

template <class Config>
std::unique_ptr<CustomConfig> make(const std::string& version) {
    return std::make_unique<Config>(version);
}

/// In the order of the tasks' numbers.
constexpr std::array<TaskEntry, 10> kTasks{{
    {make<HorseModelConfig>, &Tables::horse, true},
    {make<FaceModelConfig>, &Tables::face, true},
    {make<CocoModelConfig>, &Tables::coco},
    {make<HorsedetModelConfig>, &Tables::horse},
    {make<WhiteboardModelConfig>, &Tables::whiteboard},
    {make<DynamicAutoEditModelConfig>, &Tables::auto_edit},
    {make<DynamicAutoEditRmPostModelConfig>, &Tables::auto_edit},
    {make<DynamicAutoEditSceneryModelConfig>, &Tables::auto_edit},
    {make<DynamicAutoEditMergeDetRmPostNnapiModelConfig>, &Tables::auto_edit},
    {make<DynamicAutoEditSceneryDetRmPostNnapiModelConfig>, &Tables::auto_edit},
}};

}  // namespace

Yolov8DetectionConfig::Yolov8DetectionConfig(Yolov8Task task, const std::string& version)
    : task(task), model_description(std::make_shared<Yolov8DetectionModelDescription>()) {
    model_description->record.name = "yolov8";
    const int number = static_cast<int>(task);
    // The enum can hold any 32-bit number, and this one becomes an index into `kTasks` below.
    if (number < 0 || number >= std::ssize(kTasks)) {
        VEXA_LOG_E("invalid task: %d", number);
        return;
    }
    const TaskEntry& entry = kTasks[number];
    has_keypoints = entry.hasKeypoints;
    labels = InitDetectionLabelTables().*entry.labels;
    mnn_config.precision = util::MNNPrecision::Low;
    // The version is stored only after this succeeds; labels, keypoint flag and precision are set
    // by then, even for an unknown id.
    if (entry.makeConfig(version)->FillDescription(*model_description) != 0) return;
    model_version = version;
    VEXA_LOG(LOG_V, 5, "model version: %s", model_version.c_str());
}

}  // namespace vexa::camera
