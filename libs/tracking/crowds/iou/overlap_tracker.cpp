/*
 * Keeps the tracks in two lists, seen and missed, for trackers that do the matching themselves. In
 * each frame they call `tracksAt`, then `extend` with its result and the matches, then `start` for
 * detections left over. `extend` empties both lists first, so a track that isn't passed to it is
 * dropped, and so would be one started just before it.
 */
#include "tracking/crowds/iou/overlap_tracker.h"

#include <algorithm>

#include <opencv2/core.hpp>
#include <opencv2/core/utils/logger.hpp>

namespace vexa {

OverlapTracker::Tracks OverlapTracker::tracksAt(std::int64_t frame) const {
    Tracks tracks = active_;
    tracks.insert(tracks.end(), lost_.begin(), lost_.end());
    // The copy shares its tracks with the lists, so this moves the originals, although the method
    // is const.
    for (const auto& track : tracks)
        track->PredictAt(frame);
    return tracks;
}

OverlapTracker::Tracks OverlapTracker::extend(const Tracks& tracks, const std::vector<int>& matches,
                                              const std::vector<ObjectDetection>& detections,
                                              std::int64_t frame) {
    active_.clear();
    lost_.clear();
    Tracks ended;
    // With a `lost_threshold` of 10, a count of 10 still keeps a missed track in `lost_`, and 11
    // ends it.
    for (std::size_t i = 0; i < tracks.size(); ++i) {
        if (matches[i] >= 0) {
            const ObjectDetection& detection = detections[matches[i]];
            CV_LOG_INFO(nullptr, "Extend track [" << tracks[i]->id << "] with " << detection.box);
            tracks[i]->Update(detection, frame);
            active_.push_back(tracks[i]);
        } else if (++tracks[i]->lost_count <= config_.lost_threshold) {
            lost_.push_back(tracks[i]);
        } else {
            CV_LOG_INFO(nullptr,
                        "IOU_MOT: finish a track:" << tracks[i]->id << ", cls id:" << tracks[i]->class_id);
            ended.push_back(tracks[i]);
        }
    }
    return ended;
}

bool OverlapTracker::mayStart(const std::vector<int>& matches, const std::vector<ObjectDetection>& detections,
                              int index) const {
    return detections[index].score >= config_.min_start_score && std::ranges::count(matches, index) == 0;
}

TrackSequence& OverlapTracker::start(const ObjectDetection& detection, std::int64_t frame,
                                     std::shared_ptr<TrackPredictorBase> predictor) {
    // Ids only go up, so the lower of two belongs to the older track. `IOUTracker::handOver`
    // relies on this to choose the heir.
    const auto track = std::make_shared<TrackSequence>(nextId_++, frame, detection, std::move(predictor));
    CV_LOG_INFO(nullptr, "IOU_MOT: start new track:" << track->id << ", cls id:" << track->class_id);
    active_.push_back(track);
    return *track;
}

}  // namespace vexa
