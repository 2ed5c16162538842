/*
 * Turns one output map of a Yolov3 model into candidate boxes with classes and scores. Decode
 * checks the channel count, then visits the anchors of each grid cell and skips those with a low
 * objectness. For the rest it picks the best class and lets boxOf compute a box in pixels of the
 * network's input. Candidates are appended, so several layers can fill one list.
 */
#include "tracking/detection/yolov3/yolov3_layer.h"

#include <algorithm>

#include "tracking/detection/heads/cell.h"
#include "vision/common/log.h"

namespace vexa {
namespace {

using mmdet::Cell;
using mmdet::sigmoid;

// An anchor's channels are four box terms, the objectness and the classes.
constexpr int kObjectness = 4;
constexpr int kFirstClass = 5;

/// Towards zero, and never so large that the area of a box overflows.
int wholePixels(float pixels) {
    // 30000 * 30000 is 900 million, which still fits an int.
    constexpr float kLargest = 30000;
    // NaN is caught first, as clamp would let it through and its conversion to int is undefined.
    return std::isnan(pixels) ? 0 : static_cast<int>(std::clamp(pixels, -kLargest, kLargest));
}

/// `anchor` is measured in cells.
cv::Rect boxOf(const Cell& terms, cv::Point2f cell, cv::Size2f anchor, cv::Size2f grid, cv::Size2f image) {
    // In a 13-wide grid on 416 pixels, cell 6 with term 0 gives 416 * 6.5 / 13 = 208. An anchor of
    // 3.625 cells with term 0 gives a width of 116.
    const int x = wholePixels(image.width * ((sigmoid(terms[0]) + cell.x) / grid.width));
    const int y = wholePixels(image.height * ((sigmoid(terms[1]) + cell.y) / grid.height));
    const int width = wholePixels(image.width * (std::exp(terms[2]) * anchor.width / grid.width));
    const int height = wholePixels(image.height * (std::exp(terms[3]) * anchor.height / grid.height));
    return {x - width / 2, y - height / 2, width, height};
}

}  // namespace

// Cells halve from layer to layer: 32 pixels for layer 0, 16 for layer 1, 8 for layer 2.
Yolov3Layer::Yolov3Layer(int classes, int layer, float threshold, const Anchors& anchors)
    : classes_(classes),
      cellsPerPixel_(std::ldexp(1.0f / 32, layer)),
      threshold_(threshold),
      anchors_(anchors) {}

bool Yolov3Layer::Decode(cv::Size image, const FeatureMap<float>& map, Candidates& candidates) const {
    // An empty map counts as a success without candidates.
    if (!map.GetData() || map.GetSize() == 0) return true;
    const int perAnchor = kFirstClass + classes_;
    const int channels = static_cast<int>(anchors_.size()) * perAnchor;
    if (classes_ < 1 || map.GetChannel() != channels) {
        VEXA_LOG_E("yolov3 detection: an output has %d channels, but %d classes need %d", map.GetChannel(),
                   classes_, channels);
        return false;
    }
    const cv::Size grid(map.GetWidth(), map.GetHeight());
    for (int cell = 0; cell < grid.area(); ++cell) {
        for (int anchor = 0; anchor < std::ssize(anchors_); ++anchor) {
            // Channels lie in whole planes, so a cell's values are grid.area() apart, 169 in a
            // 13x13 grid.
            const Cell values = Cell(map.GetData() + cell, grid.area()).from(anchor * perAnchor);
            const float objectness = sigmoid(values[kObjectness]);
            // NaN needs its own test, since comparing it with the threshold is false.
            if (std::isnan(objectness) || objectness < threshold_) continue;
            const Cell logits = values.from(kFirstClass);
            const int classId = logits.largest(classes_).channel;
            candidates.classes.push_back(classId);
            // With a single class the softmax would be 1, so the objectness is the score.
            candidates.scores.push_back(classes_ > 1 ? objectness * logits.softmax(classId, classes_)
                                                     : objectness);
            // Cells are counted row by row: cell 20 in a 13-wide grid is column 7 of row 1.
            candidates.boxes.push_back(boxOf(values, cv::Point(cell % grid.width, cell / grid.width),
                                             anchors_[anchor] * cellsPerPixel_, grid, image));
        }
    }
    return true;
}

}  // namespace vexa
