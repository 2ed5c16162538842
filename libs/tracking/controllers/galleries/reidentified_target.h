#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "tracking/controllers/galleries/sample_galleries.h"

namespace vexa {

class TrackerAlgorithm;

/// The target of a controller that knows it by its looks. It knows its box and whether that can be trusted.
/// The controller says when to look around, and where the detections come from.
class ReidentifiedTarget {
public:
    /// What differs by the kind of target. The values here are those for people.
    struct Rules {
        double nearIoU = 0;        ///< See FindNearTrack.
        double apartIoU = 0.0001;  ///< See SampleGalleries.
        cv::Size crop{100, 200};   ///< The size of the samples' pictures.
    };

    /// Without a visual tracker, the box stays where the controller moves it.
    explicit ReidentifiedTarget(const Rules& rules, std::shared_ptr<TrackerAlgorithm> visual = nullptr);

    /// Begins anew with a trusted box, and without samples. Returns 0, or 1 after an error line if the box is
    /// too small or the visual tracker doesn't accept what it holds; then nothing changes.
    [[nodiscard]] int Start(const cv::Mat& image, std::int64_t frameIndex, const cv::Rect2d& box);
    /// For another engine, to which the samples mean nothing. Only `Start` goes on from there.
    void Stop() { isStarted_ = false; }
    /// Takes the first samples, of what is in the box and of those around it. Returns 0, or 1 after an error
    /// line if nothing is known of the target's looks; then it is stopped.
    [[nodiscard]] int LearnFirst(std::span<const ReIDCandidate> candidates);

    /// Begins an update. True in every `interval`th, in which the controller looks around.
    [[nodiscard]] bool CountUpdate(int interval) { return ++updates_ % interval == 0; }
    /// Has the visual tracker move the box. If that fails, it rests until `GoOnWith` restarts it.
    void Follow(const cv::Mat& image);
    void MoveTo(const cv::Rect2d& box) { box_ = box; }

    /// Those who may be the target, with their scores.
    [[nodiscard]] std::vector<ReIDCandidate> LineUp(const cv::Mat& image,
                                                    const std::vector<ObjectDetection>& detections,
                                                    RoiReID& reid) const;
    /// The one who is it by the looks.
    [[nodiscard]] std::optional<std::size_t> Identify(std::span<const ReIDCandidate> candidates) const;
    /// Goes on with that candidate and learns from all of them. Returns whether there was anything to learn.
    bool GoOnWith(const ReIDCandidate& target, std::span<const ReIDCandidate> candidates,
                  const cv::Mat& image);
    void LearnAlso(const ReIDCandidate& target) { samples_.AddTarget(target); }
    void Distrust() { isTrusted_ = false; }

    /// What the controller's update returns: 0 while the box is trusted, 3 when it isn't, and 2 once that
    /// lasts for more than `patience`.
    [[nodiscard]] int ResultAt(std::int64_t frameIndex, int patience);

    /// Shows each line-up and the samples as debug pictures. They also go into the directory, unless that is
    /// empty.
    void DumpSamples(const std::string& directory);

    [[nodiscard]] bool isStarted() const { return isStarted_; }
    [[nodiscard]] bool isTrusted() const { return isTrusted_; }
    [[nodiscard]] bool isDumping() const { return dumpDirectory_.has_value(); }
    [[nodiscard]] int updates() const { return updates_; }
    [[nodiscard]] const cv::Rect2d& box() const { return box_; }

private:
    [[nodiscard]] bool startVisual(const cv::Mat& image, const cv::Rect2d& box);

    Rules rules_;
    std::shared_ptr<TrackerAlgorithm> visual_;
    bool isVisualResting_ = false;
    SampleGalleries samples_;
    cv::Rect2d box_;
    bool isStarted_ = false;
    bool isTrusted_ = false;
    std::int64_t lastTrusted_ = 0;
    int updates_ = 0;
    std::optional<std::string> dumpDirectory_;
};

}  // namespace vexa
