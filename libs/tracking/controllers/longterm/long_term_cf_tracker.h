#pragma once

#include "tracking/controllers/longterm/long_term_tracker.h"

namespace vexa {

/// For a visual tracker with correlation filters, which needs no models of its own and drifts more easily. At
/// each interval the detector moves it back onto the target.
class LongTermCFTracker final : public LongTermTracker {
public:
    using LongTermTracker::LongTermTracker;

    int SetParameter(const std::string& path, const std::string& modelDirectory) override;

protected:
    [[nodiscard]] std::unique_ptr<FailureRecovery> makeRecovery() const override;
    void RunDetectAssist(const cv::Mat& image, const cv::Rect2d& box) override;

private:
    void moveToPerson(const cv::Mat& image, const cv::Rect2d& box);
    void moveToDetection(const cv::Mat& image, const cv::Rect2d& box);
};

}  // namespace vexa
