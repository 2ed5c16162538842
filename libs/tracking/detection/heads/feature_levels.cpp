#include "tracking/detection/heads/feature_levels.h"

#include <algorithm>

#include "vision/common/log.h"
#include "vision/detection/detector.h"

namespace vexa::mmdet {
namespace {

bool fitsGrid(const FeatureLevels::Expected& expected, std::size_t level, cv::Size grid) {
    const FeatureMap<float>& map = *expected.maps[level];
    const std::array found{map.GetChannel(), map.GetHeight(), map.GetWidth()};
    const std::array wanted = expected.columnsFirst ? std::array{grid.width, expected.channels, grid.height}
                                                    : std::array{expected.channels, grid.height, grid.width};
    if (found[0] >= wanted[0] && found[0] <= wanted[0] + expected.surplus && found[1] == wanted[1] &&
        found[2] == wanted[2] && map.GetSize() > 0)
        return true;
    VEXA_LOG_E("the %s output of level %zu is %d x %d x %d, but the head needs %d x %d x %d", expected.role,
               level, found[0], found[1], found[2], wanted[0], wanted[1], wanted[2]);
    return false;
}

}  // namespace

FeatureLevels::FeatureLevels(const MMDetectionConfig& config, std::span<const float> strides)
    : input_(inputSizeOf(config.description->GetDescription())), strides_(strides.begin(), strides.end()) {
    const cv::Size2f input = input_;
    for (const float stride : strides)
        grids_.emplace_back(cvCeil(input.width / stride), cvCeil(input.height / stride));
}

std::vector<PriorPoint> FeatureLevels::points(float offset) const {
    std::vector<PriorPoint> points;
    PointGenerator(strides_, offset).GridPoints(grids_, points);
    return points;
}

bool FeatureLevels::fit(std::initializer_list<Expected> roles) const {
    const std::size_t levels = std::min(roles.begin()->maps.size(), grids_.size());
    for (const Expected& expected : roles) {
        if (expected.maps.size() != levels) {
            VEXA_LOG_E("there are %zu %s outputs, but the head needs %zu", expected.maps.size(),
                       expected.role, levels);
            return false;
        }
        for (std::size_t level = 0; level < levels; ++level) {
            if (!fitsGrid(expected, level, grids_[level])) return false;
        }
    }
    return true;
}

}  // namespace vexa::mmdet
