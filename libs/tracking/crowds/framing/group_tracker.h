#pragma once

#include <cstdint>
#include <string>

#include <opencv2/core/mat.hpp>

namespace vexa {

/// One way to choose the people who are framed. It writes what it finds into the `PeopleInView` with which it
/// was made.
class GroupTracker {
public:
    virtual ~GroupTracker() = default;

    /// Returns 0 if it can start like this, or 1 after an error line.
    [[nodiscard]] virtual int Check(const cv::Mat& image, const cv::Rect2d& target,
                                    const std::string& targetClass) const = 0;
    /// Returns 0, or `status::kTargetLost` if nobody is in the target box.
    [[nodiscard]] virtual int Start(std::int64_t frameIndex, const cv::Rect2d& target) = 0;
    virtual void Follow(const cv::Mat& image, std::int64_t frameIndex) = 0;

    [[nodiscard]] virtual bool SeesTarget() const = 0;
    [[nodiscard]] virtual cv::Rect2d ComputeFramingBox(cv::Size frame) const = 0;

    /// These return false if the detector fails.
    [[nodiscard]] virtual bool UpdatePersonDetection(const cv::Mat& image, float minScore) = 0;
    [[nodiscard]] virtual bool UpdateHeadDetection(const cv::Mat& image, float minScore) = 0;
};

}  // namespace vexa
