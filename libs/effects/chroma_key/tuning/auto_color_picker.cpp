/*
 * Picks the colour of a screen from the pixels that no mask counts as a person. PickColor() gets
 * its mask from the segmentor and hands it to PickColorWithMask(), which gathers the background;
 * PickColorWithoutMask() takes the whole frame. Both end in pickAmong(), which draws random
 * samples, counts coarse colours with cluster(), joins related ones with mergeSimilar() and
 * returns the largest group. PickColor() and GetPersonMask() need SetSegmentor() first; the other
 * two don't.
 */
#include "effects/chroma_key/tuning/auto_color_picker.h"

#include <algorithm>
#include <map>
#include <vector>

#include <opencv2/imgproc.hpp>

#include "effects/chroma_key/key_color.h"
#include "vision/matting/segmentor.h"

namespace zurn::bokeh_blur {
namespace {

using qorm::bokeh_blur::Chroma;
using Clusters = std::vector<ColorCluster>;
using Result = ColorPickResult;

constexpr std::size_t kMostSamples = 5000;
constexpr std::size_t kMostColors = 20;
constexpr int kMostOfBackground = 127;  // In a mask.

Result failure(std::int32_t status, std::string message) {
    return {.status = status, .message = std::move(message)};
}

cv::Scalar reversed(const cv::Scalar& color) {
    return {color[2], color[1], color[0]};
}

/// Without gaps between its rows; empty for what is neither BGR nor BGRA.
cv::Mat3b bgrOf(const cv::Mat& frame) {
    cv::Mat3b bgr;
    if (frame.empty()) return bgr;
    if (frame.type() == CV_8UC4) cv::cvtColor(frame, bgr, cv::COLOR_BGRA2BGR);
    // A continuous BGR frame is not copied, so the result shares its pixels.
    // PickColorWithoutMask() reads all rows as one run from the first pixel, hence the clone for a
    // frame with gaps.
    if (frame.type() == CV_8UC3) bgr = frame.isContinuous() ? frame : frame.clone();
    return bgr;
}

cv::Mat resizedTo(cv::Size size, cv::Mat mask) {
    // `mask` is a header of its own and resizing allocates new pixels, so the caller's stay as
    // they are.
    if (mask.size() != size) cv::resize(mask, mask, size, 0, 0, cv::INTER_LANCZOS4);
    return mask;
}

void sortByCount(Clusters& clusters) {
    // Stable, so equal counts keep their order: from cluster() that is the map's, ascending by
    // blue, then green, then red.
    std::ranges::stable_sort(clusters, std::greater(), &ColorCluster::count);
}

/// The most frequent colours, without their two low bits. Dark ones count only when there are no others.
Clusters cluster(std::span<const cv::Vec3b> samples) {
    // 252 clears two bits, so 100 to 103 all count as 100.
    constexpr int kHighBits = 252;
    std::map<std::array<int, 3>, int> counts;
    for (const cv::Vec3b& bgr : samples)
        ++counts[{bgr[0] & kHighBits, bgr[1] & kHighBits, bgr[2] & kHighBits}];
    Clusters clusters;
    for (const auto& [bgr, count] : counts) {
        clusters.push_back({.bgr = cv::Scalar(bgr[0], bgr[1], bgr[2]),
                            .count = count,
                            .share = static_cast<float>(count) / static_cast<float>(samples.size())});
    }
    sortByCount(clusters);
    // The shares were taken of all samples before this cut, so they may now add up to less than 1.
    clusters.resize(std::min(clusters.size(), kMostColors));
    // The limit of 3 is tried only when 10 leaves nothing. With just (4, 4, 8) and (0, 0, 4),
    // means 5.3 and 1.3, the second round returns the first colour alone.
    for (const double leastBrightness : {10, 3}) {
        Clusters bright = clusters;
        std::erase_if(bright, [&](const ColorCluster& each) { return each.brightness() < leastBrightness; });
        if (!bright.empty()) return bright;
    }
    return {clusters.front()};
}

void absorb(ColorCluster& group, const ColorCluster& other) {
    const int total = group.count + other.count;
    // A mean weighted by the counts: 100 from 30 samples and 120 from 10 give 100 + 20 * 10 / 40 =
    // 105.
    for (int channel = 0; channel < 3; ++channel)
        group.bgr[channel] += (other.bgr[channel] - group.bgr[channel]) * other.count / total;
    group.count = total;
    group.share += other.share;
}

/// Joins colours of about the same chroma: one screen in more and less light.
Clusters mergeSimilar(const Clusters& clusters) {
    Clusters groups;
    for (const ColorCluster& each : clusters) {
        const Chroma chroma = Chroma::of(reversed(each.bgr));
        // The first group near enough takes the colour. Groups are compared by their mean so far,
        // which moves with each merge, so the order of the input matters: frequent colours come
        // first and found the groups.
        const auto similar = std::ranges::find_if(groups, [chroma](const ColorCluster& group) {
            return chroma.distanceTo(Chroma::of(reversed(group.bgr))) <= qorm::bokeh_blur::kWithinOneScreen;
        });
        similar == groups.end() ? groups.push_back(each) : absorb(*similar, each);
    }
    // Only now: cut off after each of twenty merges, the fractions would darken the colour by ten levels.
    for (ColorCluster& group : groups)
        group.bgr = cv::Scalar(std::trunc(group.bgr[0]), std::trunc(group.bgr[1]), std::trunc(group.bgr[2]));
    // Merging can change the order: of counts 50, 30 and 25, the last two joined make 55 and take
    // the lead.
    sortByCount(groups);
    return groups;
}

}  // namespace

int AutoColorPicker::SetSegmentor(std::shared_ptr<vexa::Segmentor> segmentor) {
    // An earlier segmentor stays in place when null is refused.
    if (!segmentor) return Result::kUnfitInput;
    segmentor_ = std::move(segmentor);
    return 0;
}

Result AutoColorPicker::PickColor(const cv::Mat& frame) {
    if (!segmentor_) return failure(Result::kUnfitInput, "Segmentor not initialized");
    vexa::SegmentationResult people;
    if (const int code = segmentor_->Segment(frame, &people))
        return failure(Result::kSegmentationFailed,
                       "Segmentor failed with error code: " + std::to_string(code));
    // Stretches 0 to 1 over a byte, so that the limit of 127 cuts at about one half.
    people.mask.convertTo(people.mask, CV_8U, 255);
    return PickColorWithMask(frame, people.mask);
}

Result AutoColorPicker::PickColorWithMask(const cv::Mat& frame, const cv::Mat& mask) {
    constexpr const char* kFailed = "extract background pixels failed";
    if (mask.channels() != 1 && mask.channels() != 3)
        return failure(Result::kUnfitInput, "Mask must have 1 or 3 channels");
    const cv::Mat3b bgr = bgrOf(frame);
    if (bgr.empty() || mask.empty() || mask.depth() != CV_8U) return failure(Result::kUnfitInput, kFailed);
    cv::Mat grey = mask;
    if (mask.channels() == 3) cv::cvtColor(mask, grey, cv::COLOR_BGR2GRAY);
    grey = resizedTo(bgr.size(), grey);

    std::vector<cv::Vec3b> background;
    for (int y = 0; y < bgr.rows; ++y) {
        for (int x = 0; x < bgr.cols; ++x)
            if (grey.ptr(y)[x] <= kMostOfBackground) background.push_back(bgr[y][x]);
    }
    return background.empty() ? failure(Result::kNoPixels, kFailed)
                              : pickAmong(background, background.size());
}

Result AutoColorPicker::PickColorWithoutMask(const cv::Mat& frame) {
    constexpr const char* kFailed = "extract all pixels failed";
    const cv::Mat3b bgr = bgrOf(frame);
    if (bgr.empty()) return failure(Result::kUnfitInput, kFailed);
    // Allows at most a tenth as many samples as there are pixels: 100 x 100 gives 1000, while 1280
    // x 720 stops at 5000. Under ten pixels there is nothing to draw.
    const std::size_t tenth = bgr.total() / 10;
    return tenth == 0 ? failure(Result::kNoPixels, kFailed) : pickAmong({bgr[0], bgr.total()}, tenth);
}

Result AutoColorPicker::pickAmong(std::span<const cv::Vec3b> pixels, std::size_t drawnFrom) {
    // Samples of a random part of the pixels are as good as samples of all.
    std::vector<cv::Vec3b> samples(std::min(drawnFrom, kMostSamples));
    // `drawnFrom` must be from 1 to the number of pixels. If it were larger, std::sample could
    // leave the last samples black; with 0 there would be no group to return.
    std::sample(pixels.begin(), pixels.end(), samples.begin(), samples.size(), random_);
    const Clusters groups = mergeSimilar(cluster(samples));
    const ColorCluster& key = groups.front();
    return {.key_rgb = reversed(key.bgr),
            .key_bgr = key.bgr,
            .pixel_count = static_cast<std::int64_t>(drawnFrom),
            .share = key.share,
            .group_count = std::ssize(groups)};
}

int AutoColorPicker::GetPersonMask(const cv::Mat& frame, cv::Mat& mask) {
    if (!segmentor_) return Result::kUnfitInput;
    vexa::SegmentationResult people;
    if (segmentor_->Segment(frame, &people) != 0) return Result::kSegmentationFailed;
    resizedTo(frame.size(), people.mask).convertTo(mask, CV_8U, 255);
    return 0;
}

}  // namespace zurn::bokeh_blur
