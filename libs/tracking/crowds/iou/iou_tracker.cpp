/*
 * Matches the detections of each frame to the tracks by box distance, under a limit that is fixed
 * for dogs and heads and learned for the rest. `Update` measures the distances once and uses them
 * three times: to match, to teach the threshold estimator, and to note which tracks a new one
 * begins beside. Those notes let `handOver` later pass an ended track on to a newer one.
 */
#include "tracking/crowds/iou/iou_tracker.h"

#include <algorithm>
#include <limits>

#include "vision/common/constants.h"

namespace vexa {
namespace {

constexpr GaussianThresholdEstimator::Settings kThreshold{
    .min = 0.9, .max = 1.3, .initial = 0.65, .smoothing = 0.5, .window = 30};
/// Dogs may move as far as the threshold can get. Heads are small, so this share of it is far for them.
constexpr double kShareForHeads = 0.8;
constexpr float kBeside = 1.28f;
constexpr float kFarthest = 2;

}  // namespace

IOUTracker::IOUTracker(cv::Size image, const IouTrackerConfig& config)
    : OverlapTracker(config),
      image_(image),
      ruler_(image, config.wrap_horizontally),
      threshold_(kThreshold) {}

void IOUTracker::Update(const std::vector<ObjectDetection>& detections, std::int64_t frame) {
    const Tracks tracks = tracksAt(frame);
    const CostMatrix distances = costsOf(tracks, detections, [&](const auto& track, const auto& detection) {
        return distance(*track, detection);
    });
    const std::vector<int> matches = match(tracks, distances);
    // `extend` has just refilled the lists that `handOver` searches. The tracks of this frame
    // begin only afterwards, so they can't be heirs yet.
    for (const auto& track : extend(tracks, matches, detections, frame))
        handOver(*track);
    for (int i = 0; i < std::ssize(detections); ++i) {
        if (!mayStart(matches, detections, i)) continue;
        TrackSequence& track = start(detections[i], frame,
                                     CreateTrackPredictor(image_, detections[i].box, config_.predictor_kind));
        for (std::size_t other = 0; other < tracks.size(); ++other)
            if (distances[other][i] < kBeside) track.neighbours.push_back(tracks[other]->id);
    }
    ++updates_;
}

double IOUTracker::distance(const TrackSequence& track, const ObjectDetection& detection) const {
    if (detection.class_id != track.class_id && detection.label != "hand")
        return std::numeric_limits<double>::infinity();
    return detection.label == label::kHead ? BoxRuler::ShapeDIoUDistance(track.LastBox(), detection.box)
                                           : ruler_.GIoUDistance(track.LastBox(), detection.box);
}

/// A detection that is too far from the nearest track isn't offered to another.
std::vector<int> IOUTracker::match(const Tracks& tracks, const CostMatrix& distances) {
    std::vector<int> picks = assignGreedily(distances);
    if (distances.empty() || distances[0].empty()) return picks;
    // Read once before the loop, because the call also recomputes the threshold. What `learn` adds
    // below counts from the next frame on.
    const double learned = threshold_.GetThreshold();
    for (std::size_t i = 0; i < tracks.size(); ++i) {
        const std::string& label = tracks[i]->label;
        const double highest = label == label::kDog    ? threshold_.GetMaxThreshold()
                               : label == label::kHead ? kShareForHeads * threshold_.GetMaxThreshold()
                                                       : learned;
        const bool accepted = picks[i] >= 0 && distances[i][picks[i]] < highest;
        learn(distances[i], picks[i], accepted);
        if (!accepted) picks[i] = -1;
    }
    return picks;
}

/// The nearest detection that isn't the track's own is an example of another thing.
void IOUTracker::learn(const std::vector<float>& distances, int pick, bool accepted) {
    if (accepted) threshold_.AddPositive(updates_, distances[pick]);
    // A rejected pick teaches nothing. With distances of 0.2, 1.1 and 1.6 and the first one
    // accepted, 0.2 is a positive sample and 1.1 a negative one.
    if (pick >= 0 && !accepted) return;
    float nearest = kFarthest;
    for (int i = 0; i < std::ssize(distances); ++i)
        if (i != pick) nearest = std::min(nearest, distances[i]);
    if (nearest < kFarthest) threshold_.AddNegative(updates_, nearest);
}

/// Of the tracks that began beside the ended one and still live, the oldest takes its place.
void IOUTracker::handOver(const TrackSequence& ended) {
    if (!config_.handover_enabled) return;
    std::shared_ptr<TrackSequence> heir;
    for (const Tracks* tracks : {&ActiveTracks(), &LostTracks()}) {
        for (const auto& track : *tracks) {
            // With a `handover_max_gap` of 15 and an ended track last recorded at frame 100, a
            // track that began at 90 may take over, but one that began at 85 may not.
            const bool coexisted =
                ended.history.back().frame - track->history.front().frame >= config_.handover_max_gap;
            if (coexisted || std::ranges::count(track->neighbours, ended.id) == 0) continue;
            if (!heir || track->id < heir->id) heir = track;
        }
    }
    if (heir) heir->Absorb(ended);
}

}  // namespace vexa
