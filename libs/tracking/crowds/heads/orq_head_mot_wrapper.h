#pragma once

#include "tracking/crowds/heads/chain_tracker.h"
#include "tracking/motion/box_filter.h"
#include "vision/detection/detector.h"

namespace vexa {

struct OrqHeadMotConfig {
    float match_threshold =
        0.3f;               ///< From 0 to 1. The higher, the nearer a track's next detection has to be.
    int history_depth = 5;  ///< A head becomes a track after so many frames.
    float min_start_score = 0.5f;
    float filter_noise = 1;  ///< The higher, the slower `filtered_box` follows.
    int max_lost = 8;        ///< A track ends when it misses more frames in a row.
};

/// One head.
class HeadTrackSequence {
public:
    HeadTrackSequence(int id, const ObjectDetection& first, float filterNoise);

    /// A detection whose attribute is `label::kVirtual` only says that the head is still there.
    void Update(const ObjectDetection& detection);
    void Miss();

    int id;
    int class_id;
    cv::Rect2d box;  ///< Where it was detected last.
    cv::Rect2d filtered_box;
    int lost_count = 0;  ///< The frames in a row in which it was missed.

private:
    AmbaGeneralKalFlt filter_;
};

/// Gives every head that a detector finds an id that lasts, also through a few frames without it.
class OrqHeadMotWrapper final : private ChainTracker<HeadTrackSequence, ObjectDetection> {
public:
    explicit OrqHeadMotWrapper(const OrqHeadMotConfig& config);

    /// Each call is one frame, whose number only the log shows.
    void Update(const std::vector<ObjectDetection>& detections, int frame) { follow(detections, frame); }
    /// Also those that were missed lately. They stay valid until the next update.
    [[nodiscard]] const std::vector<HeadTrackSequence>& GetAliveTracks() const { return tracks_; }

private:
    [[nodiscard]] double costOf(const HeadTrackSequence& track,
                                const ObjectDetection& detection) const override;
    [[nodiscard]] double stepBetween(const ObjectDetection& a, const ObjectDetection& b) const override;
    [[nodiscard]] HeadTrackSequence makeTrack(int id, const ObjectDetection& first) const override;

    float filterNoise_;
};

}  // namespace vexa
