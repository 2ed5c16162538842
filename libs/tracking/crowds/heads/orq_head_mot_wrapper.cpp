/*
 * Follows heads by the distance between their boxes, and smooths each box with a filter.
 * `OrqHeadMotWrapper` supplies costs and new tracks to the base class, which in each frame calls
 * `Update` or `Miss` on the tracks it already has. Matching uses the last detected `box`, not
 * `filtered_box`, so what the filter predicts through missed frames doesn't affect which detection
 * a track takes.
 */
#include "tracking/crowds/heads/orq_head_mot_wrapper.h"

#include <limits>

#include "tracking/geometry/box_measures.h"
#include "vision/common/constants.h"

namespace vexa {
namespace {

constexpr double kLongestStep = 0.85;
/// A head doesn't become so many times wider or narrower at once.
constexpr double kMostGrowth = 4;

// Works in both directions: 20 against 81 is far, 20 against 80 is not.
bool isFarFrom(double a, double b) {
    return std::max(a, b) > kMostGrowth * std::min(a, b);
}

}  // namespace

HeadTrackSequence::HeadTrackSequence(int id, const ObjectDetection& first, float filterNoise)
    : id(id), class_id(first.class_id), box(first.box), filter_(filterNoise) {
    filtered_box = filter_.Init(box);
    filter_.Restart(filterNoise);  // Trusts the first box more than `Init` does.
}

void HeadTrackSequence::Update(const ObjectDetection& detection) {
    // A virtual detection keeps the old `box`, which the filter then gets as its measurement. The
    // count of misses starts over all the same.
    if (detection.attribute != label::kVirtual) box = detection.box;
    filter_.Predict();
    filtered_box = filter_.Update(box);
    class_id = detection.class_id;
    lost_count = 0;
}

void HeadTrackSequence::Miss() {
    filtered_box = filter_.Predict();
    ++lost_count;
}

OrqHeadMotWrapper::OrqHeadMotWrapper(const OrqHeadMotConfig& config)
    : ChainTracker({.highest_cost = 1 - config.match_threshold,
                    .max_lost = config.max_lost,
                    .history_depth = config.history_depth,
                    .longest_step = kLongestStep,
                    .min_start_score = config.min_start_score}),
      filterNoise_(config.filter_noise) {
    VEXA_LOG_TRACE("OrqHeadMotWrapper module created.");
}

double OrqHeadMotWrapper::costOf(const HeadTrackSequence& track, const ObjectDetection& detection) const {
    // Infinity keeps a track from taking a detection of another class or of a very different size,
    // however close it is.
    if (detection.class_id != track.class_id || isFarFrom(track.box.width, detection.box.width) ||
        isFarFrom(track.box.height, detection.box.height))
        return std::numeric_limits<double>::infinity();
    return util::BoxRelativeDistance(track.box, detection.box);
}

double OrqHeadMotWrapper::stepBetween(const ObjectDetection& a, const ObjectDetection& b) const {
    return util::BoxRelativeDistance(a.box, b.box);
}

HeadTrackSequence OrqHeadMotWrapper::makeTrack(int id, const ObjectDetection& first) const {
    return {id, first, filterNoise_};
}

}  // namespace vexa
