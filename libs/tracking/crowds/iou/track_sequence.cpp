/*
 * Keeps the path of one followed thing as places in frame order and measures how far a detection
 * is from the newest. With a predictor, PredictAt appends a guess and Update then replaces its
 * box; without one, PredictAt does nothing and Update appends the detection itself. Absorb joins
 * two such paths into one.
 */
#include "tracking/crowds/iou/track_sequence.h"

#include <algorithm>
#include <iterator>
#include <limits>

#include "tracking/geometry/box_measures.h"

namespace vexa {
namespace {

constexpr std::size_t kRemembered = 1000;

}  // namespace

TrackSequence::TrackSequence(int id, std::int64_t frame, const ObjectDetection& first,
                             std::shared_ptr<TrackPredictorBase> predictor)
    : id(id),
      class_id(first.class_id),
      label(first.label),
      history{{frame, first.box}},
      predictor_(std::move(predictor)) {}

double TrackSequence::Distance(const ObjectDetection& detection) const {
    if (detection.class_id != class_id) return std::numeric_limits<double>::infinity();
    return 1 - util::BoxIoU(LastBox(), detection.box);
}

void TrackSequence::PredictAt(std::int64_t frame) {
    if (predictor_ && frame > history.back().frame) remember({frame, predictor_->Propagate()});
}

void TrackSequence::Update(const ObjectDetection& detection, std::int64_t frame) {
    // The last place is corrected whatever `frame` says, so PredictAt has to run first; otherwise
    // the box of an earlier frame changes.
    if (predictor_)
        history.back().box = predictor_->Update(detection.box);
    else
        remember({frame, detection.box});
    lost_count = 0;
}

/// Where both have a place for a frame, its own stays.
void TrackSequence::Absorb(const TrackSequence& other) {
    // The union needs both histories sorted by frame: 1, 2 and 2, 3 become 1, 2, 3.
    std::vector<Place> merged;
    std::ranges::set_union(history, other.history, std::back_inserter(merged), {}, &Place::frame,
                           &Place::frame);
    history = std::move(merged);
    label = other.label;
    class_id = other.class_id;
}

void TrackSequence::remember(const Place& place) {
    // At 2000 places the oldest 1000 go at once, which spares shifting the whole list in each
    // frame.
    if (history.size() >= 2 * kRemembered) history.erase(history.begin(), history.end() - kRemembered);
    history.push_back(place);
}

}  // namespace vexa
