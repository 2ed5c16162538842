/*
 * Decodes outputs whose cells hold several anchors into boxes with a class and a score. The
 * constructor lays out the anchors once; GetDetections then checks the shapes, walks over the
 * places, hands the promising ones to candidates_ and has it select and deliver. boxAt and
 * decodeAxis work out a box for those places only.
 */
#include "tracking/detection/heads/yolov5_head.h"

namespace vexa::mmdet {
namespace {

/// A box along one axis.
struct Span {
    float start;
    float length;
};

// A shift of 0.5 keeps the anchor's middle and a growth of 0.5 its length. With an anchor from 10
// to 30, stride 8, shift 0.75 and growth 0.5 the length is 20, the middle moves from 20 to 24 and
// the start is 14.
Span decodeAxis(float anchorStart, float anchorEnd, float shift, float growth, float stride) {
    const auto length = static_cast<float>((anchorEnd - anchorStart) * (2.0 * growth) * (2.0 * growth));
    const float middle = (anchorStart + anchorEnd) * 0.5f;
    return {static_cast<float>((shift - 0.5) * 2 * stride + middle - 0.5 * length), length};
}

}  // namespace

YOLOv5Head::YOLOv5Head(const MMDetectionConfig& config)
    : classes_(config.head_param.num_classes),
      strides_(config.head_param.strides),
      levels_(config, strides_),
      candidates_(config.post_process, config.labels, levels_.input().width) {
    const YOLOAnchorGenerator generator(strides_, config.head_param.base_sizes);
    anchorsPerCell_ = generator.anchorsPerCell();
    generator.GridAnchors(levels_.grids(), anchors_);
}

bool YOLOv5Head::GetDetections(const HeadOutputs& outputs, Detections& results, DecodeOptions options) {
    if (!levels_.fit({{"class", outputs.cls, anchorsPerCell_ * classes_, classes_ - 1},
                      {"box", outputs.reg, anchorsPerCell_ * 4},
                      {"objectness", outputs.extra, anchorsPerCell_}}))
        return false;

    candidates_.restart(options.do_nms);
    levels_.forEachPlace(outputs.cls, anchorsPerCell_, [&](const Place& place) {
        const Cell::Best best = Cell(outputs.cls, place).from(place.anchor * classes_).largest(classes_);
        const float score = Cell(outputs.extra, place)[place.anchor] * best.value;
        if (candidates_.wants(score))
            candidates_.add(place, best.channel, score, boxAt(place, outputs.reg, options.horizontal_wrap));
    });
    candidates_.select();
    candidates_.deliver(results);
    return true;
}

cv::Rect2d YOLOv5Head::boxAt(const Place& place, const FeatureMaps& reg, bool wraps) const {
    // The anchors must lie in the order in which forEachPlace counts its places.
    const Anchor& anchor = anchors_[place.index];
    const Cell terms = Cell(reg, place).from(4 * place.anchor);
    Span x = decodeAxis(anchor.x1, anchor.x2, terms[0], terms[2], strides_[place.level]);
    const Span y = decodeAxis(anchor.y1, anchor.y2, terms[1], terms[3], strides_[place.level]);
    // Only the start moves: at width 640 a box from -10 to 20 becomes one from 630 to 660.
    if (wraps && x.start < 0) x.start += static_cast<float>(levels_.input().width);
    return {x.start, y.start, x.length, y.length};
}

}  // namespace vexa::mmdet
