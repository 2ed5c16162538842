#pragma once

#include <string>
#include <vector>

#include "vision/inference/model_description.h"

namespace vexa::mmdet {

using Names = std::vector<std::string>;
using Shapes = std::vector<std::vector<int>>;

/// The tensors of a detection model, and how a picture becomes its input. `output_names` is the order in
/// which the outputs are fetched. `output_shapes` has an order of its own, and is empty or wrong for some
/// versions: buffers are sized from the loaded model.
struct MMDetectionModelInfo : util::ModelDescriptionRecord {
    /// The outputs by what they tell, each group with one name for each feature level.
    Names cls_names;   ///< Class scores.
    Names reg_names;   ///< Boxes.
    Names obj_names;   ///< Whether there is an object at all.
    Names attr_names;  ///< Attributes of the object.
    Names kpt_names;   ///< Key points or landmarks.
    /// The feature level of each class output, then of each box output.
    std::vector<int> level_map;

    /// The picture keeps its proportions, and a border of `pad_value` fills the rest.
    bool keep_ratio = true;
    /// The picture may be centred, resized and normalised in one pass. Otherwise it lies at the top left.
    bool fuse_preprocess = true;
    int pad_value = 127;

    /// A model with several heads has its groups here, one for each head.
    std::vector<Names> multi_cls_names;
    std::vector<Names> multi_reg_names;
    std::vector<Names> multi_obj_names;

    /// Replaces these lists; an argument may be the very list that it replaces. An empty `levelMap` stands
    /// for all levels in order, twice. Unless there are `output_names` already, they become the groups in the
    /// order cls, reg, obj, kpt, attr.
    void Set(const Names& inputNames, const Shapes& inputShapes, const Shapes& outputShapes,
             const Names& clsNames, const Names& regNames, const Names& objNames,
             const std::vector<float>& newMean, const std::vector<float>& newNorm,
             const std::vector<int>& levelMap);
};

/// Filled once while its configuration is made; from then on any thread may read it.
class MMDetectionModelDescription final : public util::ModelDescription {
public:
    MMDetectionModelDescription() { info_.name = "RetinaNet"; }

    const MMDetectionModelInfo& GetDescription() const override { return info_; }
    /// Keeps a copy, with the level map made anew and the output names derived if it has none.
    void SetInfo(const MMDetectionModelInfo& info);

private:
    MMDetectionModelInfo info_;
};

}  // namespace vexa::mmdet
