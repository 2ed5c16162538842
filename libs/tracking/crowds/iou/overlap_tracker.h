#pragma once

#include <memory>
#include <vector>

#include "tracking/crowds/iou/track_sequence.h"

namespace vexa {

struct IouTrackerConfig {
    unsigned lost_threshold = 10;  ///< A track ends when it was missed in more frames in a row.
    /// Whether a track that ends may go on as a newer one that began beside it. They can't have been there
    /// together for `handover_max_gap` frames.
    bool handover_enabled = false;
    int handover_max_gap = 15;
    bool wrap_horizontally = true;  ///< The image's left and right edges meet.
    PredictorKind predictor_kind = PredictorKind::Wrapping;
    double min_start_score = 0.5;  ///< A track begins only with a detection that scores as much.
};

/// What the two trackers by overlap have in common: the lists of their tracks.
class OverlapTracker {
public:
    using Tracks = std::vector<std::shared_ptr<TrackSequence>>;

    /// Those seen in the latest frame. Those that began with it come last.
    [[nodiscard]] const Tracks& ActiveTracks() const { return active_; }
    /// Those missed in the latest frame, but not for too long yet.
    [[nodiscard]] const Tracks& LostTracks() const { return lost_; }

protected:
    explicit OverlapTracker(const IouTrackerConfig& config) : config_(config) {}
    ~OverlapTracker() = default;

    /// All of them, moved to where they should be by now.
    [[nodiscard]] Tracks tracksAt(std::int64_t frame) const;
    /// `matches` holds the detection of each track, or -1. Returns the tracks that end.
    Tracks extend(const Tracks& tracks, const std::vector<int>& matches,
                  const std::vector<ObjectDetection>& detections, std::int64_t frame);
    /// Whether the detection has no track yet and deserves one.
    [[nodiscard]] bool mayStart(const std::vector<int>& matches,
                                const std::vector<ObjectDetection>& detections, int index) const;
    TrackSequence& start(const ObjectDetection& detection, std::int64_t frame,
                         std::shared_ptr<TrackPredictorBase> predictor = nullptr);

    IouTrackerConfig config_;

private:
    Tracks active_, lost_;
    int nextId_ = 0;
};

}  // namespace vexa
