#include "tracking/detection/heads/anchor_grids.h"

#include "tracking/detection/detail_log.h"

namespace vexa::mmdet {
namespace {

const std::vector<float>& baseSizesOf(const HeadParam& head) {
    return head.base_sizes.empty() ? head.strides : head.base_sizes;
}

float centerOf(const HeadParam& head, std::size_t level) {
    if (!head.use_centers) return 0;
    return head.centers.size() == head.strides.size() ? head.centers[level] : head.strides[level] * 0.5f;
}

}  // namespace

AnchorGrids::AnchorGrids(const MMDetectionConfig& config)
    : levels_(config, std::span(config.head_param.strides).first(baseSizesOf(config.head_param).size())),
      anchorsPerCell_(static_cast<int>(config.head_param.scales.size() * config.head_param.ratios.size())),
      means_(config.head_param.target_means),
      stds_(config.head_param.target_stds) {
    VEXA_LOG_DETAIL("generate anchors ...");
    const HeadParam& head = config.head_param;
    for (std::size_t level = 0; level < levels_.grids().size(); ++level) {
        const AnchorGenerator generator({.baseSize = static_cast<int>(baseSizesOf(head)[level]),
                                         .scales = head.scales,
                                         .ratios = head.ratios,
                                         .center = centerOf(head, level),
                                         .centerOffset = head.center_offset});
        std::vector<Anchor> ofLevel;
        generator.GridAnchors(levels_.grids()[level], ofLevel, static_cast<int>(head.strides[level]));
        anchors_.insert(anchors_.end(), ofLevel.begin(), ofLevel.end());
    }
}

cv::Rect2d AnchorGrids::boxAt(const Place& place, const FeatureMaps& reg) const {
    return DecodeDeltaBox(anchorAt(place), Cell(reg, place).from(4 * place.anchor).firstFour(),
                          {.means = std::span(means_).first<4>(), .stds = std::span(stds_).first<4>()},
                          levels_.input());
}

}  // namespace vexa::mmdet
