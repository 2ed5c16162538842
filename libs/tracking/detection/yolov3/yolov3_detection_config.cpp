/*
 * Holds the fixed tensor description, labels and anchors for the known tasks. The description and
 * the anchors must agree in number and order, as a detector pairs them by index.
 */
#include "tracking/detection/yolov3/yolov3_detection_config.h"

#include "vision/common/log.h"
#include "vision/detection/detection_label_tables.h"

namespace vexa {
namespace {

using Anchors = Yolov3Layer::Anchors;

util::ModelDescriptionRecord recordOf(Yolov3Task task) {
    if (task != Yolov3Task::Coco && task != Yolov3Task::PersonCarDog) return {};
    // The grids belong to cells of 32, 16 and 8 pixels: 416 / 32 = 13, 416 / 16 = 26 and 416 / 8 =
    // 52.
    return {.name = "yolov3",
            .input_shapes = {{1, 3, 416, 416}},
            .output_shapes = {{1, 24, 13, 13}, {1, 24, 26, 26}, {1, 24, 52, 52}},
            .input_names = {"img"},
            .output_names = {"feature0", "feature1", "feature2"}};
}

}  // namespace

Yolov3DetectionModelDescription::Yolov3DetectionModelDescription(Yolov3Task task)
    : PlainModelDescription(recordOf(task)) {}

Yolov3DetectionConfig::Yolov3DetectionConfig(Yolov3Task task)
    : model_description(std::make_shared<Yolov3DetectionModelDescription>(task)), task(task) {
    if (task == Yolov3Task::Coco) {
        labels = InitDetectionLabelTables().coco;
        // The largest anchors come first, to match the coarsest grid, which is the first output;
        // another order would scale the boxes wrongly.
        anchors = {Anchors{{{116, 90}, {156, 198}, {373, 326}}}, Anchors{{{30, 61}, {62, 45}, {59, 119}}},
                   Anchors{{{10, 13}, {16, 30}, {33, 23}}}};
    } else if (task == Yolov3Task::PersonCarDog) {
        labels = InitDetectionLabelTables().person_car_dog;
        anchors = {Anchors{{{58, 188}, {119, 254}, {238, 326}}}, Anchors{{{19, 56}, {36, 98}, {87, 96}}},
                   Anchors{{{6, 12}, {13, 24}, {39, 37}}}};
    } else {
        VEXA_LOG_E("yolov3 detection: invalid task type");
    }
}

}  // namespace vexa
