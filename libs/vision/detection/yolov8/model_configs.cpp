/*
 * Looks up what is fixed for a Yolov8 task and writes it into a model record. A config class asks
 * `describe` for its own task, which takes the task's row from one static table, checks the
 * version id against it and fills in shapes, names and scaling. `FillDescription` does this on a
 * fresh record and hands it over only on success.
 */
#include "vision/detection/yolov8/model_configs.h"

#include <algorithm>
#include <map>

#include "vision/common/log.h"

namespace vexa::camera {
namespace {

/// All in which the models differ.
struct Model {
    std::vector<std::string> versions;
    int height = 320;
    int width = 320;
    std::vector<std::vector<int>> outputShapes;
    std::vector<std::string> outputNames{"output0"};
    int keypoints = 0;
};

/// A model whose outputs are its three grids as they are.
Model withGrids(const std::string& version, int channels) {
    // Height and width stay 320, and the grids have 1600 + 400 + 100 = 2100 cells, as many as the
    // merged outputs above have candidates.
    return {.versions = {version},
            .outputShapes = {{1, channels, 40, 40}, {1, channels, 20, 20}, {1, channels, 10, 10}},
            .outputNames = {"/model.22/Concat_output_0", "/model.22/Concat_1_output_0",
                            "/model.22/Concat_2_output_0"}};
}

const Model& modelOf(Yolov8Task task) {
    using enum Yolov8Task;
    // Built on the first call and kept until the program ends, so the returned reference stays
    // valid. For a task without a row, `at` throws `std::out_of_range`.
    static const std::map<Yolov8Task, Model> models{
        {HorseKeypoints, {.versions = {"1234abcd"}, .height = 384, .width = 640, .keypoints = 8}},
        {FaceKeypoints, {.versions = {"abcd1234"}, .keypoints = 5}},
        {Coco, {.versions = {"1234abcd"}, .height = 640, .width = 640}},
        {Horse, {.versions = {"1234abcd"}, .height = 384, .width = 640}},
        {Whiteboard,
         {.versions = {"3d3c92cc", "fd00b2d4", "2440ba3c", "ba4086f5"}, .height = 640, .width = 640}},
        {AutoEdit, {.versions = {"934f8fcd"}}},
        {AutoEditRmPost, {.versions = {"6bbb1b3d"}, .outputShapes = {{1, 69, 2100}}}},
        {AutoEditScenery, {.versions = {"cea9d5e6"}, .outputShapes = {{1, 18, 2100}}}},
        {AutoEditMergeGrids, withGrids("58f76a62", 69)},
        {AutoEditSceneryGrids, withGrids("cea9d5e6", 78)},
    };
    return models.at(task);
}

}  // namespace

int CustomConfig::describe(Yolov8Task task, Yolov8ModelRecord& record) const {
    const Model& model = modelOf(task);
    // Ids are compared within the task only, as one id may stand under several: "cea9d5e6" belongs
    // to both scenery tasks.
    if (std::ranges::find(model.versions, model_version) == model.versions.end()) {
        VEXA_LOG_E("invalid version number: %s", model_version.c_str());
        return -1;
    }
    // Both kinds of shapes are appended while the other fields are replaced, so the record must
    // come in without shapes.
    record.input_shapes.push_back({1, 3, model.height, model.width});
    std::ranges::copy(model.outputShapes, std::back_inserter(record.output_shapes));
    record.input_names = {"images"};
    record.output_names = model.outputNames;
    record.mean.assign(3, 0);
    record.norm.assign(3, 1.0f / 255);
    record.keypoint_num = model.keypoints;
    return 0;
}

int CustomConfig::FillDescription(Yolov8DetectionModelDescription& description) const {
    Yolov8ModelRecord record;
    if (SetParam(record) != 0) return -1;
    description.record = std::move(record);
    return 0;
}

}  // namespace vexa::camera
