/*
 * Decodes cells with class logits, an objectness logit and one box each, for models with one such
 * head or several. A place's score is the product of two probabilities, and its box is worked out
 * only if candidates_ wants that score. MultiYOLOXHead builds one complete decoder per head and
 * passes each call on to the one asked for.
 */
#include "tracking/detection/heads/yolox_head.h"

#include "vision/common/log.h"

namespace vexa::mmdet {
namespace {

// Heads beyond the end of extra_post_params fall back to the common settings: with two entries
// there, head 2 gets post_process.
const DetectorConfig& settingsOf(const MMDetectionConfig& config, int head) {
    return head < std::ssize(config.extra_post_params) ? config.extra_post_params[head] : config.post_process;
}

}  // namespace

YOLOXHead::YOLOXHead(const MMDetectionConfig& config)
    : YOLOXHead(config, config.head_param, config.post_process, config.labels) {}

// head has to be a valid index of multi_head_params, which the loop in MultiYOLOXHead sees to, and
// the configuration must have labels for it.
YOLOXHead::YOLOXHead(const MMDetectionConfig& config, int head)
    : YOLOXHead(config, config.multi_head_params[head], settingsOf(config, head),
                *config.GetMultiLabels(head)) {
    comparesProbabilities_ = true;
}

YOLOXHead::YOLOXHead(const MMDetectionConfig& config, const HeadParam& head, const DetectorConfig& settings,
                     const Names& labels)
    : classes_(head.num_classes),
      levels_(config, head.strides),
      priors_(levels_.points(head.center_offset)),
      candidates_(settings, labels, levels_.input().width) {}

bool YOLOXHead::GetDetections(const HeadOutputs& outputs, Detections& results, DecodeOptions options) {
    if (!levels_.fit(
            {{"class", outputs.cls, classes_}, {"box", outputs.reg, 4}, {"objectness", outputs.extra, 1}}))
        return false;

    candidates_.restart(options.do_nms);
    levels_.forEachPlace(outputs.cls, 1, [&](const Place& place) {
        const Cell logits(outputs.cls, place);
        const Cell::Best best = logits.largest(classes_);
        // Two logits of 0 give 0.5 * 0.5 = 0.25, so a high score needs both a likely class and a
        // likely object.
        const float score = sigmoid(best.value) * sigmoid(Cell(outputs.extra, place)[0]);
        if (!candidates_.wants(score)) return;
        const int classId = comparesProbabilities_ ? logits.firstAsProbableAs(best) : best.channel;
        candidates_.add(place, classId, score, boxAt(place, outputs.reg));
    });
    candidates_.select();
    candidates_.deliver(results);
    return true;
}

cv::Rect2d YOLOXHead::boxAt(const Place& place, const FeatureMaps& reg) const {
    const PriorPoint& prior = priors_[place.index];
    const auto [dx, dy, dw, dh] = Cell(reg, place).firstFour();
    // The exponential keeps sizes positive, and a term of 0 means one stride. For a prior at 16
    // with stride 8, dx 0.5 and dw 0 give a width of 8, a middle at 20 and a left edge at 16.
    const float width = prior.strideWidth * std::exp(dw);
    const float height = prior.strideHeight * std::exp(dh);
    return {prior.strideWidth * dx + prior.x - 0.5 * width, prior.strideHeight * dy + prior.y - 0.5 * height,
            width, height};
}

MultiYOLOXHead::MultiYOLOXHead(const MMDetectionConfig& config) {
    // The order of the configuration is kept, since GetMultiHeadBboxes uses the head's number as
    // an index.
    for (int head = 0; head < std::ssize(config.multi_head_params); ++head)
        heads_.emplace_back(config, head);
}

bool MultiYOLOXHead::GetMultiHeadBboxes(const HeadOutputs& outputs, int head, Detections& results,
                                        bool do_nms) {
    if (head >= 0 && head < std::ssize(heads_))
        return heads_[head].GetDetections(outputs, results, {.do_nms = do_nms});
    VEXA_LOG_E("the model has no head %d", head);
    return false;
}

}  // namespace vexa::mmdet
