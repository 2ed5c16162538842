#include "tracking/detection/heads/fovea_attr_head.h"

#include <numeric>

namespace vexa::mmdet {

FoveaAttrHead::FoveaAttrHead(const MMDetectionConfig& config)
    : head_(config.head_param),
      levels_(config, head_.strides),
      centers_(levels_.points(0.5f)),
      candidates_(config.post_process, config.labels, levels_.input().width) {}

bool FoveaAttrHead::GetDetections(const HeadOutputs& outputs, Detections& results, DecodeOptions options) {
    if (!levels_.fit({{"class", outputs.cls, head_.num_classes},
                      {"box", outputs.reg, 4},
                      {"attribute", outputs.extra, attributeChannelsBefore(head_.num_classes)}}))
        return false;

    candidates_.restart(options.do_nms);
    levels_.forEachPlace(outputs.cls, 1, [&](const Place& place) {
        const Cell::Best best = Cell(outputs.cls, place).largest(head_.num_classes);
        const float score = sigmoid(best.value);
        if (candidates_.wants(score)) candidates_.add(place, best.channel, score, boxAt(place, outputs.reg));
    });
    candidates_.select();
    candidates_.deliver(results, [&](ObjectDetection& detection, const Place& place) {
        addAttribute(detection, Cell(outputs.extra, place));
    });
    return true;
}

cv::Rect2d FoveaAttrHead::boxAt(const Place& place, const FeatureMaps& reg) const {
    const PriorPoint& center = centers_[place.index];
    const Cell logarithms(reg, place);
    const auto distance = [&](int side) {
        return std::trunc(head_.base_edges[place.level]) * std::exp(logarithms[side]);
    };
    const float left = center.x - distance(0);
    const float top = center.y - distance(1);
    return {left, top, center.x + distance(2) - left + 1, center.y + distance(3) - top + 1};
}

void FoveaAttrHead::addAttribute(ObjectDetection& detection, const Cell& attributes) const {
    const Cell logits = attributes.from(attributeChannelsBefore(detection.class_id));
    const int count = head_.attr_num_classes[detection.class_id];
    const int best = logits.largest(count).channel;
    detection.attribute = nameAt(head_.attr_labels[detection.class_id], best);
    detection.attribute_score = logits.softmax(best, count);
    detection.label += "(" + detection.attribute + ")";
}

int FoveaAttrHead::attributeChannelsBefore(int classId) const {
    return std::reduce(head_.attr_num_classes.begin(), head_.attr_num_classes.begin() + classId);
}

}  // namespace vexa::mmdet
