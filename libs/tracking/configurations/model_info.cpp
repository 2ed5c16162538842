#include "tracking/configurations/model_info.h"

namespace vexa::mmdet {
namespace {

std::vector<int> eachLevelTwice(std::size_t levels) {
    std::vector<int> map;
    for (std::size_t output = 0; output < 2 * levels; ++output)
        map.push_back(static_cast<int>(output % levels));
    return map;
}

}  // namespace

void MMDetectionModelInfo::Set(const Names& inputNames, const Shapes& inputShapes, const Shapes& outputShapes,
                               const Names& clsNames, const Names& regNames, const Names& objNames,
                               const std::vector<float>& newMean, const std::vector<float>& newNorm,
                               const std::vector<int>& levelMap) {
    input_names = inputNames;
    input_shapes = inputShapes;
    output_shapes = outputShapes;
    cls_names = clsNames;
    reg_names = regNames;
    obj_names = objNames;
    mean = newMean;
    norm = newNorm;
    level_map = levelMap.empty() ? eachLevelTwice(cls_names.size()) : levelMap;
    if (!output_names.empty()) return;
    for (const Names* group : {&cls_names, &reg_names, &obj_names, &kpt_names, &attr_names})
        output_names.insert(output_names.end(), group->begin(), group->end());
}

void MMDetectionModelDescription::SetInfo(const MMDetectionModelInfo& info) {
    info_ = info;
    info_.Set(info.input_names, info.input_shapes, info.output_shapes, info.cls_names, info.reg_names,
              info.obj_names, info.mean, info.norm, {});
}

}  // namespace vexa::mmdet
