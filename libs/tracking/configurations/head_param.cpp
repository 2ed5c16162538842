#include "tracking/configurations/head_param.h"

#include <utility>

namespace vexa::mmdet {

void HeadParam::SetAnchors(const std::vector<float>& newRatios, const std::vector<float>& newStrides,
                           const std::vector<float>& newScales, const std::vector<float>& baseSizes,
                           const std::vector<float>& targetMeans, const std::vector<float>& targetStds,
                           bool useCenters, float centerOffset, std::vector<float> newCenters) {
    ratios = newRatios;
    strides = newStrides;
    scales = newScales;
    base_sizes = baseSizes;
    target_means = targetMeans;
    target_stds = targetStds;
    use_centers = useCenters;
    centers = std::move(newCenters);
    center_offset = centerOffset;
}

}  // namespace vexa::mmdet
