#include "vision/detection/detect_util.h"

#include <algorithm>
#include <cmath>
#include <map>

#include <opencv2/dnn/dnn.hpp>
#include <opencv2/imgproc.hpp>

#include "vision/common/log.h"

namespace vexa {
namespace {

constexpr std::size_t kScore = 4;  ///< Its place in a row.

/// An odd pixel of the border goes to the bottom or the right.
cv::Mat centredOn(const cv::Mat& content, cv::Size size, int grey) {
    const cv::Size border = size - content.size();
    cv::Mat whole;
    cv::copyMakeBorder(content, whole, border.height / 2, (border.height + 1) / 2, border.width / 2,
                       (border.width + 1) / 2, cv::BORDER_CONSTANT | cv::BORDER_ISOLATED,
                       cv::Scalar(grey, grey, grey, 0));
    return whole;
}

cv::Point2f halfBorder(cv::Size content, cv::Size size) {
    return cv::Point2f(cv::Point(size - content)) * 0.5f;
}

/// Of two rows of corners, where both corners count as pixels of the box.
float overlapOf(const std::vector<float>& a, const std::vector<float>& b) {
    const auto area = [](const std::vector<float>& box) {
        return (box[3] - box[1] + 1) * (box[2] - box[0] + 1);
    };
    const float width = std::max(0.0f, std::min(a[2], b[2]) - std::max(a[0], b[0]) + 1);
    const float height = std::max(0.0f, std::min(a[3], b[3]) - std::max(a[1], b[1]) + 1);
    return width * height / (area(a) + area(b) - width * height);
}

}  // namespace

Placement letterbox(cv::Mat& image, cv::Size size, int padValue) {
    const cv::Size2f from = image.size();
    const cv::Size2f to = size;
    const float ratio = std::min(to.width / from.width, to.height / from.height);
    const auto scaled = [ratio](float side) {
        return std::max(static_cast<int>(std::round(side * ratio)), 1);
    };
    const cv::Size content(scaled(from.width), scaled(from.height));
    cv::Mat resized = image;
    if (content != image.size()) cv::resize(image, resized, content);
    image = centredOn(resized, size, padValue);
    return {.ratio = {ratio, ratio}, .pad = halfBorder(content, size)};
}

PaddedImage resize_with_pad(const cv::Mat& image, cv::Size size) {
    constexpr int kGrey = 127;
    if (image.size() == size) return {.image = image};
    const cv::Size2f from = image.size();
    const cv::Size2f to = size;
    const float scale =
        from.width / to.width >= from.height / to.height ? to.width / from.width : to.height / from.height;
    cv::Mat resized;
    // Even the thinnest image keeps one row and one column.
    cv::resize(image, resized, {}, std::max(scale, 1 / from.width), std::max(scale, 1 / from.height),
               cv::INTER_NEAREST);
    return {
        .image = centredOn(resized, size, kGrey), .scale = scale, .pad = halfBorder(resized.size(), size)};
}

cv::Rect2d restore_box(const cv::Rect2d& box, cv::Size image, float scale, cv::Point2f pad) {
    const auto restore = [scale](float start, float length, float border, int limit) {
        const float first = std::max((start - std::floor(border)) / scale, 0.0f);
        const float last = std::min((start + length - 1 - std::floor(border)) / scale, limit - 1.0f);
        return std::pair(first, last - first + 1);
    };
    const cv::Rect2f padded = box;
    const auto [x, width] = restore(padded.x, padded.width, pad.x, image.width);
    const auto [y, height] = restore(padded.y, padded.height, pad.y, image.height);
    return {x, y, width, height};
}

std::vector<cv::Point2f> make_anchors(int size, float offset) {
    std::vector<cv::Point2f> anchors;
    for (const int stride : kGridStrides) {
        for (int y = 0; y < size / stride; ++y) {
            for (int x = 0; x < size / stride; ++x)
                anchors.emplace_back(x + offset, y + offset);
        }
    }
    return anchors;
}

std::vector<int> camera::make_stride_table(int count) {
    constexpr int kSize = 320;
    std::vector<int> strides;
    for (const int stride : kGridStrides)
        strides.insert(strides.end(), (kSize / stride) * (kSize / stride), stride);
    strides.resize(count, kGridStrides.back());
    return strides;
}

std::array<float, 4> dfl_decode(std::span<const float> buffer, int anchor) {
    std::array<float, 4> distances{};
    for (std::size_t side = 0; side < distances.size(); ++side) {
        const auto logits = buffer.subspan(anchor * kValuesOfBox + side * kDistanceBins, kDistanceBins);
        // Taking off the largest logit changes no share, and keeps the powers finite.
        const float largest = std::ranges::max(logits);
        float total = 0;
        for (int bin = 0; bin < kDistanceBins; ++bin) {
            const float weight = std::exp(logits[bin] - largest);
            total += weight;
            distances[side] += weight * bin;
        }
        distances[side] /= total;
    }
    return distances;
}

void xywh2xyxy(CandidateRows& rows, float divisor) {
    if (rows.empty() || rows.front().empty()) {
        VEXA_LOG_E("box is empty!");
        return;
    }
    for (std::vector<float>& row : rows) {
        const cv::Point2f middle(row[0], row[1]);
        const cv::Point2f half(row[2] * 0.5f, row[3] * 0.5f);
        row[0] = (middle.x - half.x) / divisor;
        row[1] = (middle.y - half.y) / divisor;
        row[2] = (middle.x + half.x) / divisor;
        row[3] = (middle.y + half.y) / divisor;
    }
}

std::vector<int> nms(const CandidateRows& rows, float threshold) {
    std::map<float, int, std::greater<>> byScore;
    for (int i = 0; i < std::ssize(rows); ++i)
        byScore[rows[i][kScore]] = i;
    std::vector<int> kept;
    for (const auto& [score, index] : byScore) {
        const std::vector<float>& row = rows[index];
        if (std::ranges::all_of(kept, [&](int better) { return overlapOf(rows[better], row) <= threshold; }))
            kept.push_back(index);
    }
    return kept;
}

void decode_boxes(CandidateRows& rows, Thresholds thresholds) {
    std::vector<cv::Rect> boxes;
    std::vector<float> scores;
    std::vector<float> classes;
    for (const std::vector<float>& row : rows) {
        if (row.size() <= kScore) continue;
        const auto best = std::max_element(row.begin() + kScore, row.end());
        if (!(*best > thresholds.score)) continue;
        const cv::Size size(static_cast<int>(row[2]), static_cast<int>(row[3]));
        boxes.emplace_back(static_cast<int>(row[0]) - size.width / 2,
                           static_cast<int>(row[1]) - size.height / 2, size.width, size.height);
        scores.push_back(*best);
        classes.push_back(static_cast<float>(best - (row.begin() + kScore)));
    }
    std::vector<int> kept;
    cv::dnn::NMSBoxes(boxes, scores, thresholds.score, thresholds.nms, kept);
    rows.clear();
    for (const int index : kept) {
        const cv::Rect2f box = boxes[index];
        rows.push_back({box.x, box.y, box.br().x, box.br().y, scores[index], classes[index]});
    }
}

void decode_keypoints(CandidateRows& rows, Thresholds thresholds) {
    std::erase_if(rows, [&](const std::vector<float>& row) { return !(row[kScore] > thresholds.score); });
    if (rows.empty()) return;
    xywh2xyxy(rows, 1);
    CandidateRows kept;
    for (const int index : nms(rows, thresholds.nms))
        kept.push_back(std::move(rows[index]));
    rows = std::move(kept);
}

}  // namespace vexa
