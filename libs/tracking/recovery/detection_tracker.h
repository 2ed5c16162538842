#pragma once

#include <optional>
#include <vector>

#include <opencv2/core/mat.hpp>

#include "tracking/recovery/recovery_status.h"
#include "vision/detection/detector.h"

namespace vexa {

/// Follows the people around a person, and tells when one of them hides that person. One thread at a time.
class DetectionTracker {
public:
    /// `box` is where a visual tracker sees the target; the detections are of people only. Returns 0, 30, or
    /// 35 to 37. After 0 and 37 `targetBox` is the target's detection, otherwise it stays as it was.
    [[nodiscard]] int Update(const cv::Mat& image, const cv::Rect2d& box,
                             const std::vector<ObjectDetection>& detections, cv::Rect2d& targetBox);

    bool show_debug = false;  ///< Draws each update as two debug pictures.

private:
    enum class Relation { None, Far, Near, Intersected };
    struct Neighbour {
        int id = 0;
        cv::Rect2d box;
        bool isNew = false;
        Relation relation = Relation::None;

        [[nodiscard]] bool mayHideTarget() const { return relation >= Relation::Near; }
    };

    [[nodiscard]] int UpdateTracks(const std::optional<cv::Rect2d>& target,
                                   const std::vector<ObjectDetection>& others);
    /// These people as neighbours, with the ids of those who were there before.
    [[nodiscard]] std::vector<Neighbour> AssociateTracks(const std::vector<ObjectDetection>& people);
    [[nodiscard]] static Relation relate(const Neighbour& neighbour, const cv::Rect2d& target);
    void show(const cv::Mat& image, const cv::Rect2d& area, const std::optional<cv::Rect2d>& target,
              const std::vector<ObjectDetection>& detections) const;

    std::vector<Neighbour> neighbours_;
    int lastId_ = 0;
};

}  // namespace vexa
