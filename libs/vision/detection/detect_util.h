#pragma once

#include <array>
#include <span>
#include <vector>

#include <opencv2/core/mat.hpp>

/// The steps before and after a network that the Yolo detectors share.
namespace vexa {

// From an image to a network's input, and back

/// Where an image lies in a network's input: input = image * ratio + pad.
struct Placement {
    cv::Point2f ratio{1, 1};
    cv::Point2f pad;  ///< Half the border, so it may end in .5.

    [[nodiscard]] cv::Point2f toImage(cv::Point2f point) const {
        return {(point.x - pad.x) / ratio.x, (point.y - pad.y) / ratio.y};
    }
};

/// Replaces the image by one of `size`, in whose middle it lies as large as it can, on a grey of `padValue`.
/// The pixels of the old image stay as they are.
Placement letterbox(cv::Mat& image, cv::Size size, int padValue);

struct PaddedImage {
    cv::Mat image;  ///< It shares the pixels of an image that had the size already.
    float scale = 1;
    cv::Point2f pad;
};

/// Like `letterbox`, but with the nearest pixels and on a grey of 127.
[[nodiscard]] PaddedImage resize_with_pad(const cv::Mat& image, cv::Size size);
/// A box of such a padded image in the pixels of the original, cut to its size.
[[nodiscard]] cv::Rect2d restore_box(const cv::Rect2d& box, cv::Size image, float scale, cv::Point2f pad);

// Models that give their boxes as distances from the cells of three grids

inline constexpr std::array kGridStrides{8, 16, 32};
inline constexpr int kDistanceBins = 16;
inline constexpr int kValuesOfBox = 4 * kDistanceBins;

/// The cells of all grids over a square input, row by row, each moved by `offset` cells.
[[nodiscard]] std::vector<cv::Point2f> make_anchors(int size, float offset);

namespace camera {
/// The stride of each of the first `count` anchors of an input of 320 x 320.
[[nodiscard]] std::vector<int> make_stride_table(int count);
}  // namespace camera

/// The distances in cells from an anchor to the left, top, right and bottom of its box. The buffer holds
/// kValuesOfBox logits for each anchor.
[[nodiscard]] std::array<float, 4> dfl_decode(std::span<const float> buffer, int anchor);

// From candidates to detections

/// Each row begins with four values of a box.
using CandidateRows = std::vector<std::vector<float>>;

/// Turns each row's middle and size into its two corners, divided by `divisor`.
void xywh2xyxy(CandidateRows& rows, float divisor);
/// Of rows (x1, y1, x2, y2, score, ...) the indices of those that no better one overlaps by more than the
/// threshold, best first. Of rows with equal scores only the last takes part.
[[nodiscard]] std::vector<int> nms(const CandidateRows& rows, float threshold);

struct Thresholds {
    float nms;    ///< A candidate that a better one overlaps by more than this is dropped.
    float score;  ///< A candidate must score more than this.
};

/// Replaces rows (cx, cy, w, h, the score of each class) by the detections (x1, y1, x2, y2, score, class)
/// in whole pixels, best first. A negative threshold throws a cv::Exception.
void decode_boxes(CandidateRows& rows, Thresholds thresholds);
/// Replaces rows (cx, cy, w, h, score, ...) by the detections (x1, y1, x2, y2, score, ...), best first.
void decode_keypoints(CandidateRows& rows, Thresholds thresholds);

}  // namespace vexa
