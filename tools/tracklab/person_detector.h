/*
 * Describes the person detector's network to the library and loads it through the real engine
 * factory. `loadPersonDetector` joins the path and the configuration, and checks the status before
 * it hands the detector out, so callers needn't check it again. Each call builds a new detector.
 */
#pragma once

#include <memory>
#include <stdexcept>
#include <string>

#include "foundation/paths.h"
#include "tracking/configurations/config.h"
#include "tracking/engine_factory.h"
#include "vision/detection/detector.h"

/// The one real network that the library is tried with. It knows people and 79 other kinds of things.
namespace tracklab {

/// The file isn't enciphered.
inline std::string personDetectorPath() {
    return (WinPathUtil::GetExecDirectory() / "tracklab_files/person_detector.onnx").string();
}

inline vexa::mmdet::MMDetectionConfig personDetectorConfig() {
    using namespace vexa::mmdet;
    MMDetectionModelInfo model;
    model.input_names = {"images"};
    // One picture of three channels, 416 by 416. With the strides 8, 16 and 32 below, that makes
    // grids of 52, 26 and 13 cells a side.
    model.input_shapes = {{1, 3, 416, 416}};
    model.cls_names = {"cls_0", "cls_1", "cls_2"};
    model.reg_names = {"reg_0", "reg_1", "reg_2"};
    model.mean = {123.675f, 116.28f, 103.53f};
    // Reciprocals: multiplying by the first one is the same as dividing by 58.395.
    model.norm = {1 / 58.395f, 1 / 57.12f, 1 / 57.375f};
    const auto description = std::make_shared<MMDetectionModelDescription>();
    description->SetInfo(model);

    MMDetectionConfig config(MMDetectionTask::kCoco, 0, "");  // For its labels.
    config.version = "person_detector";
    config.description = description;
    // `num_classes` has to agree with the number of labels that the task brought into `config`.
    config.head_param = {
        .num_classes = 80, .center_offset = 0.5f, .head_type = HeadType::KYOLOv8Head, .strides = {8, 16, 32}};
    config.pre_process.model_format = PixelFormat::BgrPlanes;
    config.post_process.score_threshold = 0.5f;
    return config;
}

/// Throws if the network can't be loaded.
inline std::shared_ptr<vexa::Detector> loadPersonDetector() {
    auto detector = vexa::EngineFactory::real().makeDetector(personDetectorPath(), personDetectorConfig(),
                                                             vexa::EngineType::MNN);
    if (const int status = detector->GetStatus())
        throw std::runtime_error(personDetectorPath() + " can't be loaded as a network: status " +
                                 std::to_string(status));
    return detector;
}

}  // namespace tracklab
