/*
 * Decodes class logits and edge distances, one box per cell, for three kinds of head. They share
 * collect, which checks the shapes and fills candidates_; after it each head selects and delivers.
 * One drops overlapping boxes of two related classes between these steps, and another adds key
 * points to the detections while they are delivered. If the outputs don't fit, a head returns
 * false before it delivers anything.
 */
#include "tracking/detection/heads/yolov8_head.h"

#include <algorithm>

#include "tracking/geometry/box_measures.h"

namespace vexa::mmdet {
namespace {

constexpr std::array kPairedClasses{4, 5};
constexpr double kLeastOverlapOfPair = 0.1;
constexpr int kValuesOfKeyPoint = 3;

// A coordinate is twice the term in strides, counted from half a stride before the prior: term 1,
// stride 8 and origin 20 give 16 + 20 - 4 = 32. The shift goes to x alone, as frames wrap only
// sideways.
void addKeyPoint(ObjectDetection& detection, const Cell& values, const PriorPoint& prior, float shift) {
    const auto place = [](float term, float origin, float stride) {
        return term * 2 * stride + origin - stride * 0.5f;
    };
    detection.keypoints.emplace_back(place(values[0], prior.x, prior.strideWidth) + shift,
                                     place(values[1], prior.y, prior.strideHeight));
    detection.keypoint_scores.push_back(sigmoid(values[2]));
}

}  // namespace

YOLOv8Head::YOLOv8Head(const MMDetectionConfig& config, bool columnsFirst)
    : levels_(config, config.head_param.strides),
      priors_(levels_.points(config.head_param.center_offset)),
      candidates_(config.post_process, config.labels, levels_.input().width),
      classes_(config.head_param.num_classes),
      columnsFirst_(columnsFirst) {}

bool YOLOv8Head::GetDetections(const HeadOutputs& outputs, Detections& results, DecodeOptions options) {
    if (!collect(outputs, options)) return false;
    candidates_.select();
    candidates_.deliver(results);
    return true;
}

bool YOLOv8Head::collect(const HeadOutputs& outputs, DecodeOptions options) {
    if (!levels_.fit({{"class", outputs.cls, classes_},
                      {.role = "box", .maps = outputs.reg, .channels = 4, .columnsFirst = columnsFirst_}}))
        return false;

    candidates_.restart(options.do_nms);
    levels_.forEachPlace(outputs.cls, 1, [&](const Place& place) {
        const Cell logits(outputs.cls, place);
        const Cell::Best best = logits.largest(classes_);
        const float score = sigmoid(best.value);
        if (!candidates_.wants(score)) return;
        cv::Rect2f box = boxAt(place, outputs.reg);
        box.x += wrapShift(box, options);
        // The sigmoid rounds large logits to the same float, 20 and 25 both to 1, and then the
        // first such class wins rather than the one with the largest logit.
        candidates_.add(place, logits.firstAsProbableAs(best), score, box);
    });
    return true;
}

cv::Rect2f YOLOv8Head::boxAt(const Place& place, const FeatureMaps& reg) const {
    const PriorPoint& prior = priors_[place.index];
    const Cell distances = distancesAt(place, reg);
    // With a prior at 100 and a stride of 8, distances of 2 to the left and 3 to the right give
    // edges at 84 and 124, so a width of 40.
    const float left = prior.x - distances[0] * prior.strideWidth;
    const float top = prior.y - distances[1] * prior.strideHeight;
    const float right = prior.x + distances[2] * prior.strideWidth;
    const float bottom = prior.y + distances[3] * prior.strideHeight;
    return {left, top, right - left, bottom - top};
}

float YOLOv8Head::wrapShift(const cv::Rect2f& box, DecodeOptions options) const {
    return options.horizontal_wrap && box.x < 0 ? static_cast<float>(levels_.input().width) : 0;
}

Cell YOLOv8Head::distancesAt(const Place& place, const FeatureMaps& reg) const {
    if (!columnsFirst_) return {reg, place};
    const cv::Size grid = levels_.grids()[place.level];
    const int row = place.cell / grid.width;
    const int column = place.cell % grid.width;
    // In a grid 4 wide and 3 high, cell 6 is row 1 of column 2: its first distance lies at 2 * 4 *
    // 3 + 1 = 25 and the others follow in steps of 3, at 28, 31 and 34.
    return {reg[place.level]->GetData() + column * 4 * grid.height + row, grid.height};
}

bool YOLOv11Head::GetDetections(const HeadOutputs& outputs, Detections& results, DecodeOptions options) {
    if (!collect(outputs, options)) return false;
    std::vector<int>& kept = candidates_.select();
    if (options.do_nms) SuppressPairedClasses(kept);
    candidates_.deliver(results);
    return true;
}

void YOLOv11Head::SuppressPairedClasses(std::vector<int>& kept) const {
    const auto occurs = [&](int classId) {
        return std::ranges::any_of(kept, [&](int i) { return candidates_.classOf(i) == classId; });
    };
    // Unless both classes are among the kept boxes, nothing is dropped.
    if (!std::ranges::all_of(kPairedClasses, occurs)) return;

    const auto isPaired = [&](int i) {
        return std::ranges::count(kPairedClasses, candidates_.classOf(i)) > 0;
    };
    std::vector<int> survivors;
    for (const int i : kept) {
        const auto hides = [&](int better) {
            return isPaired(better) &&
                   util::BoxIoU(candidates_.boxOf(better), candidates_.boxOf(i)) >= kLeastOverlapOfPair;
        };
        // As the scores fall, a survivor is at least as good as the box tested against it. Both
        // classes count as one here, so a box also gives way to a better one of its own class.
        if (!isPaired(i) || std::ranges::none_of(survivors, hides)) survivors.push_back(i);
    }
    kept = survivors;
}

bool YOLOv8KptHead::GetDetections(const HeadOutputs& outputs, Detections& results, DecodeOptions options) {
    const int points = outputs.extra.empty() ? 0 : outputs.extra.front()->GetChannel() / kValuesOfKeyPoint;
    if (!collect(outputs, options) ||
        !levels_.fit({{"class", outputs.cls, classes_},
                      {"key point", outputs.extra, points * kValuesOfKeyPoint, kValuesOfKeyPoint - 1}}))
        return false;

    candidates_.select();
    candidates_.deliver(results, [&](ObjectDetection& detection, const Place& place) {
        if (!options.do_nms) return;
        // boxAt gives the box before any wrapping, so this is the same shift that collect added,
        // and the key points stay with their box.
        const float shift = wrapShift(boxAt(place, outputs.reg), options);
        for (int i = 0; i < points; ++i)
            addKeyPoint(detection, Cell(outputs.extra, place).from(i * kValuesOfKeyPoint),
                        priors_[place.index], shift);
    });
    return true;
}

}  // namespace vexa::mmdet
