#include "tracking/detection/heads/anchor_head.h"

#include <numeric>

#include "foundation/stopwatch.h"
#include "tracking/detection/detail_log.h"
#include "tracking/geometry/suppression.h"

namespace vexa::mmdet {
namespace {

void keepAll(ClassCandidates& candidates) {
    VEXA_LOG_W("nms bypassed");
    candidates.kept.resize(candidates.scores.size());
    std::iota(candidates.kept.begin(), candidates.kept.end(), 0);
}

}  // namespace

AnchorHead::AnchorHead(const MMDetectionConfig& config)
    : settings_(config.post_process),
      useSigmoid_(config.head_param.use_sigmoid),
      backgroundFirst_(config.head_param.background_first),
      channelsPerAnchor_(config.head_param.num_classes - (useSigmoid_ ? 1 : 0)),
      logitThreshold_(-std::log(1 / settings_.score_threshold - 1)),
      anchors_(config) {}

bool AnchorHead::GetBboxes(const HeadOutputs& outputs, bool do_nms, std::vector<ClassCandidates>& classes) {
    const int perCell = anchors_.anchorsPerCell();
    if (!anchors_.levels().fit({{"class", outputs.cls, perCell * channelsPerAnchor_, channelsPerAnchor_ - 1},
                                {"box", outputs.reg, perCell * 4}}))
        return false;

    const Stopwatch collecting;
    anchors_.levels().forEachPlace(outputs.cls, perCell, [&](const Place& place) {
        const auto best = classify(Cell(outputs.cls, place).from(place.anchor * channelsPerAnchor_));
        if (!best || best->channel >= std::ssize(classes)) return;
        const cv::Rect2d box = anchors_.boxAt(place, outputs.reg);
        if (!isFinite(box)) return;
        classes[best->channel].scores.push_back(best->value);
        classes[best->channel].boxes.push_back(box);
    });
    VEXA_LOG_DETAIL("get candidates cost: %lf", collecting.milliseconds());

    const Stopwatch suppressing;
    for (std::size_t classId = 0; classId < classes.size(); ++classId) {
        ClassCandidates& candidates = classes[classId];
        if (do_nms)
            suppress(candidates, classId);
        else
            keepAll(candidates);
        if (settings_.max_per_class > 0 && std::ssize(candidates.kept) > settings_.max_per_class)
            candidates.kept.resize(settings_.max_per_class);
    }
    VEXA_LOG_DETAIL("nms cost: %lf", suppressing.milliseconds());
    return true;
}

std::optional<Cell::Best> AnchorHead::classify(const Cell& logits) const {
    if (useSigmoid_) {
        const Cell::Best best = logits.largest(channelsPerAnchor_);
        if (best.value > logitThreshold_) return Cell::Best{best.channel, sigmoid(best.value)};
        return std::nullopt;
    }
    const int firstClass = backgroundFirst_ ? 1 : 0;
    const int classId = logits.from(firstClass).largest(channelsPerAnchor_ - 1).channel;
    const float probability = logits.softmax(firstClass + classId, channelsPerAnchor_);
    if (probability > settings_.score_threshold) return Cell::Best{classId, probability};
    return std::nullopt;
}

void AnchorHead::suppress(ClassCandidates& candidates, std::size_t classId) const {
    VEXA_LOG_DETAIL("class id: %zu, the number of candidates: %zu", classId, candidates.scores.size());
    if (candidates.scores.empty()) return;
    suppressOverlaps(candidates.boxes, candidates.scores, settings_, candidates.kept);
}

}  // namespace vexa::mmdet
