#include "tracking/detection/heads/mmdet_head_factory.h"

#include <algorithm>

#include "tracking/detection/heads/anchor_head.h"
#include "tracking/detection/heads/fovea_attr_head.h"
#include "tracking/detection/heads/retinaface_head.h"
#include "tracking/detection/heads/yolov5_head.h"
#include "tracking/detection/heads/yolov8_head.h"
#include "tracking/detection/heads/yolox_head.h"
#include "vision/common/log.h"

namespace vexa::mmdet {
namespace {

bool hasLevels(const HeadParam& head) {
    return !head.strides.empty() &&
           std::ranges::all_of(head.strides, [](float stride) { return stride >= 1; });
}

bool hasClassesAndLevels(const HeadParam& head) {
    return head.num_classes > 0 && hasLevels(head);
}

bool hasAnchors(const HeadParam& head) {
    return hasLevels(head) && head.base_sizes.size() <= head.strides.size() && !head.scales.empty() &&
           !head.ratios.empty() && head.target_means.size() >= 4 && head.target_stds.size() >= 4;
}

bool hasAttributes(const HeadParam& head) {
    return head.base_edges.size() >= head.strides.size() &&
           std::ssize(head.attr_labels) >= head.num_classes &&
           std::ssize(head.attr_num_classes) >= head.num_classes &&
           std::ranges::all_of(head.attr_num_classes, [](int count) { return count > 0; });
}

/// At a negative threshold the suppression would throw.
bool hasThresholds(const DetectorConfig& settings) {
    return settings.score_threshold >= 0 && settings.iou_threshold >= 0;
}

template <class Head>
std::shared_ptr<BaseHead> makeIf(bool isComplete, const MMDetectionConfig& config, auto... variant) {
    if (isComplete && hasThresholds(config.post_process) &&
        std::ranges::all_of(config.extra_post_params, hasThresholds))
        return std::make_shared<Head>(config, variant...);
    VEXA_LOG_E("Invalid head parameters");
    return nullptr;
}

std::shared_ptr<BaseHead> makeHead(const MMDetectionConfig& config, bool kpt_variant) {
    using enum HeadType;
    const std::vector<HeadParam>& several = config.multi_head_params;
    if (!several.empty() && several.front().head_type == KMultiYOLOXHead)
        return makeIf<MultiYOLOXHead>(std::ranges::all_of(several, hasClassesAndLevels), config);

    const HeadParam& head = config.head_param;
    const bool hasBasics = hasClassesAndLevels(head);
    switch (head.head_type) {
        case KYOLOXHead:
            return makeIf<YOLOXHead>(hasBasics, config);
        case KFoveaAttrHead:
            return makeIf<FoveaAttrHead>(hasBasics && hasAttributes(head), config);
        case KAnchorHead:
        case KAnchorHeadB:
        case KAnchorHeadC:
            return makeIf<AnchorHead>(head.num_classes > 1 && hasAnchors(head), config);
        case KRetinaFaceHead:
            return makeIf<RetinaFaceHead>(hasAnchors(head), config);
        case KYOLOv5Head:
            return makeIf<YOLOv5Head>(hasBasics && head.base_sizes.size() >= 2 * head.strides.size(), config);
        case KYOLOv8Head:
            return makeIf<YOLOv8Head>(hasBasics, config);
        case KYOLOv8KptHead:
            return makeIf<YOLOv8KptHead>(hasBasics, config, kpt_variant);
        case KYOLOv11Head:
            return makeIf<YOLOv11Head>(hasBasics, config);
        default:
            VEXA_LOG_E("Invalid head type");
            return nullptr;
    }
}

}  // namespace

void MMDetHeadFactory::GreateHead(const MMDetectionConfig& config, std::shared_ptr<BaseHead>& head,
                                  bool kpt_variant) {
    if (auto made = makeHead(config, kpt_variant)) head = std::move(made);
}

}  // namespace vexa::mmdet
