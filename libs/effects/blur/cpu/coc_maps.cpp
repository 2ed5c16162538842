/*
 * Builds the map that steers the blur, after clearing the matte of stray blobs. The person modes
 * return the cleaned matte itself, high on the person, whereas the depth mode returns 0 on the
 * person and more the further the background's depth is from the person's. KeyDepthMaps carries
 * state from call to call: key frames refresh the depth of the background, and each map is
 * smoothed with those before it. Frames therefore have to arrive in order, with depths of one
 * size.
 */
#include "effects/blur/cpu/coc_maps.h"

#include <algorithm>
#include <cstdint>
#include <functional>
#include <vector>

#include <opencv2/imgproc.hpp>
#include <opencv2/photo.hpp>

#include "effects/blur/cpu/step_times.h"
#include "foundation/log_repeats.h"

namespace vexa::bokeh {
namespace {

constexpr float kSmallestBlob = 0.03f;  // Of the picture.
constexpr int kKeyFrameInterval = 3;
constexpr std::size_t kSmoothedMaps = 7;

// These two are tuned for the raw output of the depth models.
constexpr double kDepthScale = 5.2;
constexpr double kCocSpread = 0.75;

// Keeps every place off the person above 0, so that later steps can take 0 to mean the person.
constexpr double kLeastBackgroundCoc = 0.01;

/// The bytes 1 where the matte says anything but "background".
cv::Mat markedByMatte(const cv::Mat& matte) {
    return (matte > 0) & 1;
}

// `marked` is a copy of the header, and the filter puts a new matrix into it, so the caller's mask
// stays as it was. What remains keeps its soft matte values.
cv::Mat withoutStrayBlobs(const cv::Mat& matte, cv::Mat marked, BlurMode mode, Certain certain) {
    FilterMaskComponents(marked, mode, certain);
    cv::Mat cleaned = cv::Mat::zeros(matte.size(), CV_32F);
    matte.copyTo(cleaned, marked);
    return cleaned;
}

cv::Mat resized(const cv::Mat& image, cv::Size size) {
    cv::Mat result;
    cv::resize(image, result, size);
    return result;
}

}  // namespace

void FilterMaskComponents(cv::Mat& mask, BlurMode mode, Certain certain) {
    cv::Mat_<int> labels;
    const int count = cv::connectedComponents(mask, labels, 8, CV_32S);
    // Label 0 is the background, so a single label means there is no blob to judge, and ranking[1]
    // below would not exist.
    if (count < 2) return;
    const int* const firstLabel = labels[0];
    std::vector<int> areas(count);
    std::for_each_n(firstLabel, labels.total(), [area = areas.data()](int label) { ++area[label]; });

    std::vector<int> ranking = areas;
    std::ranges::sort(ranking, std::greater());
    // With regions of 6000, 3000 and 1200 among 10200 pixels, the depth mode asks for 3000 and
    // drops the smallest. The other modes ask for 1000 and keep it.
    const float rival = static_cast<float>(ranking[1]) / (mode == BlurMode::Depth ? 1.0f : 3.0f);
    const float least = std::max(kSmallestBlob * static_cast<float>(mask.total()), rival);
    // Comes after the ranking, so certain places do not raise the limit for other blobs. A place
    // on the background changes nothing, since label 0 is never kept. Places must lie within the
    // mask.
    for (const cv::Point& place : certain)
        areas[labels(place)] = static_cast<int>(mask.total());

    cv::Mat kept(mask.size(), CV_8U);
    std::transform(
        firstLabel, firstLabel + labels.total(), kept.data, [least, area = areas.data()](int label) {
            return static_cast<std::uint8_t>(label != 0 && static_cast<float>(area[label]) >= least);
        });
    mask = kept;
}

cv::Mat GetCocCuda(const cv::Mat& matte, BlurMode mode, Certain certain) {
    Stopwatch watch;
    const cv::Mat marked = markedByMatte(matte);
    const double marking = watch.lap();
    cv::Mat map = withoutStrayBlobs(matte, marked, mode, certain);
    const double filtering = watch.lap();
    LOG_RARELY(LOG_V()) << qelog::StringPrintf("Getcoc: pre: %.2f, filter: %.2f, GaussianBlur : %.2f\n",
                                               marking, filtering, watch.lap());
    return map;
}

cv::Mat KeyDepthMaps::GetCocKeyDepth(const cv::Mat& matte, const cv::Mat& depth, Certain certain) {
    const bool keyFrame = callsSinceKeyFrame_ == 0;
    if (keyMatte_.empty()) keyMatte_ = matte;
    // Runs before keyMatte_ is replaced below, so a key frame's depth is masked by the cleaned
    // matte of the key frame before it. The very first has only its own raw matte.
    if (keyFrame) takeKeyDepth(depth);

    Stopwatch watch;
    const cv::Mat marked = markedByMatte(matte);
    const double marking = watch.lap();
    const cv::Mat cleaned = withoutStrayBlobs(matte, marked, BlurMode::Depth, certain);
    const double filtering = watch.lap();
    const cv::Mat graded = gradeByDepth(cleaned);
    const double grading = watch.lap();
    cv::Mat map = SmoothCocTemporal(graded);

    if (keyFrame) keyMatte_ = cleaned;
    callsSinceKeyFrame_ = (callsSinceKeyFrame_ + 1) % kKeyFrameInterval;
    LOG_RARELY(LOG_V()) << qelog::StringPrintf(
        "Getcoc: pre: %.2f, filter: %.2f, post: %.2f, GaussianBlur : %.2f\n", marking, filtering, grading,
        watch.lap());
    return map;
}

void KeyDepthMaps::takeKeyDepth(const cv::Mat& depth) {
    const cv::Mat person = resized(keyMatte_, depth.size());
    const cv::Mat personDepth = depth.mul(person);
    personDepthSum_ = cv::sum(personDepth)[0];

    // Filling in is the costliest step, and half the size is enough for it.
    const cv::Size half = depth.size() / 2;
    const cv::Mat hole = resized(person, half) > 0.4;
    cv::Mat room = resized(depth - personDepth, half);
    // At the picture's border OpenCV lets the hole's own values seep in, so they had better be the room's.
    room.setTo(cv::mean(room, ~hole), hole);
    cv::Mat filled;
    cv::inpaint(room, hole, filled, 2, cv::INPAINT_NS);
    cv::blur(filled, filled, {3, 1});
    backgroundDepth_ = resized(filled, depth.size());
}

cv::Mat KeyDepthMaps::gradeByDepth(const cv::Mat& matte) const {
    const cv::Mat person = resized(matte, backgroundDepth_.size()) > 0.2;
    // The 1 avoids a division by zero when the matte shows nobody.
    const double personDepth = personDepthSum_ / (cv::countNonZero(person) + 1);
    cv::Mat map = cv::abs(backgroundDepth_ - personDepth);
    // The divisor is 5.2 * 0.75 = 3.9, so a difference of 1.95 gives 0.5 + 0.01 = 0.51, and from
    // about 3.86 on the result stays at 1.
    map = cv::min(map / (kDepthScale * kCocSpread) + kLeastBackgroundCoc, 1.0);
    return map.setTo(0, person);
}

cv::Mat KeyDepthMaps::SmoothCocTemporal(const cv::Mat& map) {
    history_.push_back(map);
    // The first seven calls return their map unsmoothed. From the eighth on, the mean covers seven
    // maps, the current one included.
    if (history_.size() <= kSmoothedMaps) return map;
    history_.pop_front();

    // A frame in which the person stood at a place has nothing to say about the blur there.
    cv::Mat sum = cv::Mat::zeros(map.size(), CV_32F);
    // Starts just above 0 so that a place without any counted map divides safely. Seven maps of
    // 0.5 give 3.5 / 7.01, or about 0.499.
    cv::Mat count(map.size(), CV_32F, 0.01);
    for (const cv::Mat& earlier : history_) {
        const cv::Mat counts = earlier > 1e-5;
        cv::accumulate(earlier, sum, counts);
        cv::add(count, 1, count, counts);
    }
    cv::Mat smoothed = sum / count;
    // Earlier maps may hold blur where the person stands now; this keeps the person sharp at once.
    return smoothed.setTo(0, map <= 0);
}

// Fits only maps in which 0 is the person, such as those of KeyDepthMaps. With a least of 0.2,
// 0.05 rises to 0.2, while 0.6 and 0 stay.
cv::Mat withLeastCoc(const cv::Mat& map, float least) {
    cv::Mat raised = cv::max(map, least);
    return raised.setTo(0, map <= 0);
}

}  // namespace vexa::bokeh
