#pragma once

#include <cstdint>
#include <string>
#include <utility>

#include "vision/inference/model_description.h"

/// What is known of each Yolov8 model: its version ids and its tensors.
namespace vexa::camera {

enum class Yolov8Task : std::int32_t {
    HorseKeypoints = 0,
    FaceKeypoints,
    Coco,
    Horse,
    Whiteboard,
    AutoEdit,
    AutoEditRmPost,
    AutoEditScenery,
    AutoEditMergeGrids,
    AutoEditSceneryGrids,
};

struct Yolov8ModelRecord : util::ModelDescriptionRecord {
    int keypoint_num = 0;
};

class Yolov8DetectionModelDescription final : public util::ModelDescription {
public:
    const Yolov8ModelRecord& GetDescription() const override { return record; }

    Yolov8ModelRecord record;
};

class CustomConfig {
public:
    explicit CustomConfig(std::string version) : model_version(std::move(version)) {}
    virtual ~CustomConfig() = default;

    [[nodiscard]] virtual std::string GetReleaseVersion() const { return {}; }
    /// Fills the record and returns 0. For the version id of another model it logs that and returns -1.
    [[nodiscard]] virtual int SetParam(Yolov8ModelRecord& record) const = 0;
    /// Replaces the description's record by what `SetParam` makes of a new one, unless that fails.
    [[nodiscard]] int FillDescription(Yolov8DetectionModelDescription& description) const;

    const std::string model_version;

protected:
    [[nodiscard]] int describe(Yolov8Task task, Yolov8ModelRecord& record) const;
};

template <Yolov8Task task>
class ModelConfig final : public CustomConfig {
public:
    using CustomConfig::CustomConfig;
    int SetParam(Yolov8ModelRecord& record) const override { return describe(task, record); }
};

using HorseModelConfig = ModelConfig<Yolov8Task::HorseKeypoints>;
using FaceModelConfig = ModelConfig<Yolov8Task::FaceKeypoints>;
using CocoModelConfig = ModelConfig<Yolov8Task::Coco>;
using HorsedetModelConfig = ModelConfig<Yolov8Task::Horse>;
using WhiteboardModelConfig = ModelConfig<Yolov8Task::Whiteboard>;
using DynamicAutoEditModelConfig = ModelConfig<Yolov8Task::AutoEdit>;
using DynamicAutoEditRmPostModelConfig = ModelConfig<Yolov8Task::AutoEditRmPost>;
using DynamicAutoEditSceneryModelConfig = ModelConfig<Yolov8Task::AutoEditScenery>;
using DynamicAutoEditMergeDetRmPostNnapiModelConfig = ModelConfig<Yolov8Task::AutoEditMergeGrids>;
using DynamicAutoEditSceneryDetRmPostNnapiModelConfig = ModelConfig<Yolov8Task::AutoEditSceneryGrids>;

}  // namespace vexa::camera
