#pragma once

#include "tracking/crowds/heads/chain_tracker.h"
#include "vision/detection/detector.h"

namespace vexa::head_tracker {

struct MultiIouTrackerConfig {
    enum class Cost { CenterDistance = 0, Iou = 1, VerticalIou = 2 };

    float match_threshold =
        0.3f;               ///< From 0 to 1. The higher, the nearer a track's next detection has to be.
    int history_depth = 3;  ///< Something becomes a track after so many frames.
    /// A detection is alone if its IoU with each other is lower than the first, and the shares of it that the
    /// others cover add up to less than the second.
    float crowd_iou_threshold = 0.1f;
    float crowd_cover_threshold = 0.3f;
    float min_start_score = 0.5f;
    Cost cost_kind = Cost::VerticalIou;
};

struct CrowdDetection : ObjectDetection {
    bool is_alone;
};

/// One head or person.
class PersonTrackSequence {
public:
    PersonTrackSequence(int id, const CrowdDetection& first) : id(id) { Update(first); }

    void Update(const CrowdDetection& detection);
    void Miss() { ++lost_count; }

    /// Whether it has been there for at most `window` frames.
    [[nodiscard]] bool IsLost(int window) const { return frames_ <= window; }
    /// Whether in any of the latest `window` frames it wasn't alone, or not there yet.
    [[nodiscard]] bool IsOccluded(int window) const { return IsLost(window) || framesAlone_ < window; }

    int id;
    int class_id;
    cv::Rect2d box;
    int lost_count = 0;

private:
    int frames_ = 0;
    int framesAlone_ = 0;  ///< The latest in a row.
};

/// Gives every head or person that a detector finds an id that lasts for as long as no frame misses it.
class Orq2MultiIouTracker final : private ChainTracker<PersonTrackSequence, CrowdDetection> {
public:
    explicit Orq2MultiIouTracker(const MultiIouTrackerConfig& config);

    /// Each call is one frame, whose number only the log shows.
    void Update(const std::vector<ObjectDetection>& detections, int frame);
    /// They stay valid until the next update.
    [[nodiscard]] const std::vector<PersonTrackSequence>& GetTrackedSequences() const { return tracks_; }
    /// Null if there is none with this id.
    [[nodiscard]] const PersonTrackSequence* FindTrack(int id) const;
    /// Ends all tracks. Their ids don't come back.
    void Reset() { forget(); }

private:
    [[nodiscard]] double costOf(const PersonTrackSequence& track,
                                const CrowdDetection& detection) const override;
    [[nodiscard]] double stepBetween(const CrowdDetection& a, const CrowdDetection& b) const override;
    [[nodiscard]] PersonTrackSequence makeTrack(int id, const CrowdDetection& first) const override;

    MultiIouTrackerConfig config_;
};

}  // namespace vexa::head_tracker
