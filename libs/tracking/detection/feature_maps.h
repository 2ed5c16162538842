#pragma once

#include <memory>
#include <vector>

#include "vision/tensors/feature_map.h"

namespace vexa::mmdet {

/// A model's outputs of one role, one for each feature level. Their channels lie as planes.
using FeatureMaps = std::vector<std::shared_ptr<FeatureMap<float>>>;

}  // namespace vexa::mmdet
