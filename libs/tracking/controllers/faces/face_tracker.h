#pragma once

#include <chrono>
#include <deque>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "tracking/controllers/faces/known_face.h"
#include "tracking/controllers/plane_tracker.h"
#include "tracking/crowds/iou/iou_tracker.h"
#include "tracking/engine_factory.h"

namespace vexa {

class Settings;

/// What the two controllers have in common that know a person by the face. A detector finds heads or faces in
/// every frame. What it finds is joined into tracks, of which one is the target's. Every tenth frame, and in
/// each one while the target is lost, it is another track's turn to have its face compared with the target's,
/// and it may take the target's place.
///
/// Frame indices are milliseconds, and the only target class is "face".
class FaceTracker : public PlaneTracker {
public:
    /// The box is where the target is unless its track says otherwise. Returns 0, or 3 while the target is
    /// lost, and 2 once that lasts for `max_lost_recover_ms`.
    int Update(const cv::Mat& image, std::int64_t time, const cv::Rect2d& box) final;
    cv::Rect2d GetTrackedBox() const final { return box_; }

protected:
    struct Names {
        const char* tracker;
        const char* followed;   ///< The label of what the detector finds.
        const char* detecting;  ///< What the log calls that step.
    };
    struct Config {
        std::string detector_model;
        std::string feat_model;
        std::string landmark_model;
        std::string head_model;  ///< Only where heads are followed.
        EngineType detector_engine = EngineType::MNN;
        int max_lost_recover_ms = 3000;
        bool occ_active = false;  ///< Who is near the place of a target that was just lost is the target.
        /// A lost target must be the more alike, and the less may its size have changed, the shorter it is
        /// lost. After this time neither matters any more.
        int caution_ms = 3000;
    };
    struct Engines {
        std::shared_ptr<Detector> followed;
        std::shared_ptr<Detector> faces;
        std::shared_ptr<face_recognition::FaceEngine> recognition;
        Config madeFrom;
    };

    /// The visual tracker is started with each target and not asked again.
    FaceTracker(const Names& names, std::shared_ptr<TrackerAlgorithm> tracker, const EngineFactory& factory)
        : factory_(factory), names_(names), tracker_(std::move(tracker)) {}

    /// Reads what both controllers have in their files.
    static void read(const Settings& file, Config& config);
    /// Whether the engines are those that the configuration names.
    [[nodiscard]] bool hasEngines() const;
    /// Ends the track too: to other engines the known face means nothing.
    void dropEngines();
    [[nodiscard]] std::shared_ptr<face_recognition::FaceEngine> makeFaceEngine() const;

    /// Begins the target's track, and remembers the face in the box if it looks at the camera.
    [[nodiscard]] int start(const cv::Mat& image, std::int64_t time, const cv::Rect2d& box);
    /// Says where the target is in this frame.
    void moveTo(const cv::Rect2d& box);

    const EngineFactory& factory_;
    Config config_;
    std::optional<Engines> engines_;  ///< Only if all of them are ready.

private:
    struct Visit {
        std::chrono::milliseconds time;
        double area;
    };

    /// The face of whoever has a track there; empty if it isn't seen.
    [[nodiscard]] virtual cv::Rect2d faceAt(const cv::Mat& image, const cv::Rect2d& place) = 0;

    void dropOversized(std::vector<ObjectDetection>& finds, cv::Size image) const;
    void follow();
    void search(const cv::Mat& image);
    void compareNext(const cv::Mat& image);
    [[nodiscard]] bool isTarget(const cv::Mat& image, const TrackSequence& track);
    void learn(const ObjectDetection& face);
    [[nodiscard]] bool isConvincing(const ObjectDetection& face) const;
    [[nodiscard]] bool takeNearby();
    void takeNearest();
    void goOnWith(const TrackSequence& track, float likeness);

    Names names_;
    std::shared_ptr<TrackerAlgorithm> tracker_;

    cv::Rect2d box_;
    std::chrono::milliseconds now_{};
    std::chrono::milliseconds lastSeen_{};
    int frame_ = 0;                    ///< Counted from `Init`.
    std::optional<IOUTracker> crowd_;  ///< Empty while only `Init` can start.
    int targetId_ = 0;                 ///< Of its track.
    int comparedId_ = 0;               ///< Of the track whose turn it was last.
    bool isLost_ = false;
    KnownFace face_;            ///< The target's. Empty until it has looked at the camera.
    float likeness_ = 0;        ///< Of the target's track to that face.
    std::deque<Visit> visits_;  ///< The target's places of the last five seconds.
};

}  // namespace vexa
