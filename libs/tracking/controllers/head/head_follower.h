#pragma once

#include <deque>
#include <vector>

#include <opencv2/core/mat.hpp>

#include "vision/detection/detector.h"

namespace vexa {

/// Keeps to the head of a person whose box is known in each frame.
class HeadFollower {
public:
    /// Begins anew, with another person.
    void Start(const cv::Mat& image, Detector& detector, const cv::Rect2d& person);
    /// Looks for heads around the top of the person's box, and less far if they are `amongOthers`.
    void Update(const cv::Mat& image, Detector& detector, const cv::Rect2d& person, bool amongOthers);

    /// The head. While no search finds it, its box moves along with the person's.
    [[nodiscard]] const cv::Rect2d& box() const { return box_; }
    /// The same, or where a head should be if the box is too far from there.
    [[nodiscard]] const cv::Rect2d& plausibleBox() const { return plausibleBox_; }
    [[nodiscard]] bool isMissing() const { return misses_ > 0; }

private:
    void search(const cv::Mat& image, Detector& detector, const cv::Rect2d& person, bool amongOthers);
    [[nodiscard]] const ObjectDetection* findNext(const std::vector<ObjectDetection>& heads,
                                                  const cv::Rect2d& person) const;
    [[nodiscard]] bool mayBeSame(const cv::Rect2d& head, const cv::Rect2d& person) const;
    [[nodiscard]] cv::Rect2d estimate(const cv::Rect2d& person) const;

    cv::Rect2d box_;
    cv::Rect2d plausibleBox_;
    cv::Point2d place_;  ///< Of the head's corner, seen from the middle of the person's upper edge.
    int hits_ = 0;       ///< The searches in a row that found the head, or that didn't.
    int misses_ = 0;
    int updates_ = 0;
    std::deque<cv::Size2d> sizes_;  ///< Of every fifth of the latest heads.
};

}  // namespace vexa
