#pragma once

#include "tracking/controllers/longterm/long_term_tracker.h"

namespace vexa {

/// For targets of no known class. It remembers the last frame in which the visual tracker was very sure, and
/// starts it again from there when it is in doubt. Other targets are followed as by `LongTermTracker`.
class LongTermDeepTracker final : public LongTermTracker {
public:
    using LongTermTracker::LongTermTracker;

    int SetParameter(const std::string& path, const std::string& modelDirectory) override;
    int Init(const cv::Mat& image, std::int64_t frameIndex, const cv::Rect2d& box,
             const std::string& targetClass) override;

protected:
    [[nodiscard]] int refreshTracker(const cv::Mat& image, float score, bool isInDoubt) override;

private:
    [[nodiscard]] int UpdateTemplate(const cv::Mat& image);
    void keepSurroundings(const cv::Mat& image);

    int templateUpdateInterval_ = 10;  ///< Every so many frames a very sure tracker learns the target anew.
    float validUpdateTemplateConf_ = 0.96f;

    cv::Mat templateFrame_;  ///< Up to date around the box.
    cv::Rect2d templateBox_;
    int sinceRestart_ = 0;
};

}  // namespace vexa
