/*
 * Describes the landmark model's tensors, names and normalisation, together with the settings that
 * the code around it needs, and bundles them with the MNN settings.
 */
#pragma once

#include <memory>

#include "vision/inference/engine_config.h"
#include "vision/inference/model_description.h"

namespace vexa::face_attr {

struct LandmarksModelInfo : util::ModelDescriptionRecord {
    float crop_expansion = 1.1f;  ///< The side of the model's square over the longer side of the face's box.
    int point_count = 98;
};

class LandmarksModelDescription final : public util::ModelDescription {
public:
    // The narrower return type lets callers read `crop_expansion` without a cast.
    const LandmarksModelInfo& GetDescription() const override { return info_; }

private:
    // The 196 output values are x and y for each of 98 points, so this shape and `point_count`
    // must change together.
    LandmarksModelInfo info_{{.input_shapes = {{1, 3, 112, 112}},
                              .output_shapes = {{1, 196}},
                              .input_names = {"input_1"},
                              .output_names = {"output_1"},
                              .mean = {0, 0, 0},
                              .norm = {1, 1, 1}}};
};

struct LandmarksConfig {
    util::MNNConfig mnn_config{.precision = util::MNNPrecision::Low};
    std::shared_ptr<const LandmarksModelDescription> description =
        std::make_shared<LandmarksModelDescription>();
};

}  // namespace vexa::face_attr
