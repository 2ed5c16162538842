#pragma once

#include "panorama/flow/flow_level.h"
#include "panorama/flow/flow_settings.h"

/// How unlike a patch of the first image is to a place in the second, and which way it would get better.
namespace qorm::flow {

class BilinearReader;

/// The distance of patches that can't be compared.
inline constexpr float kNoMatch = 1e10f;

struct PatchPair {
    const FlowLevel& level;
    cv::Point corner;              ///< Of the patch in the first image.
    const PatchTensor& tensor;     ///< Of that patch.
    const BilinearReader& second;  ///< At the patch's corner in the bordered second image.
    bool masked = false;           ///< Only pixels that both masks allow are counted.
    bool weighted = false;         ///< Heeded only where the mean is taken out.
};

struct PatchStep {
    cv::Point2f slope;  ///< The differences, summed along the gradients.
    float distance = kNoMatch;
};

/// The sum of the squared differences.
[[nodiscard]] float patchDistance(const PatchPair& pair);
[[nodiscard]] PatchStep patchStep(const PatchPair& pair);

/// The same after the mean difference is taken out.
[[nodiscard]] float patchDistanceMeanNorm(const PatchPair& pair);
[[nodiscard]] PatchStep patchStepMeanNorm(const PatchPair& pair);

/// Fills the level's tensors from its gradients and weights.
void computePatchTensors(FlowLevel& level, WeightMode weightMode);

}  // namespace qorm::flow
