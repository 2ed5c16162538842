#pragma once

#include <vector>

#include "tracking/controllers/timelapse/colour_agreement.h"
#include "tracking/single/kernels/correlation_matcher.h"

namespace vexa {

/// A picture of the target with some of its surroundings.
struct TargetSample {
    cv::Mat patch;  ///< BGR in bytes.
    CorrelationSample shapes;
    double edges = 0;  ///< How strong they are.
};

/// A value that is measured again and again, and its mean since the beginning.
class Trend {
public:
    void Add(double value);

    [[nodiscard]] double Latest() const { return values_.back(); }
    [[nodiscard]] double Mean() const { return means_.back(); }
    /// The last 200, and the mean at the time of each.
    [[nodiscard]] const std::vector<double>& Values() const { return values_; }
    [[nodiscard]] const std::vector<double>& Means() const { return means_; }

private:
    double sum_ = 0;
    double count_ = 0;
    std::vector<double> values_, means_;
};

/// Remembers how a target has looked, and tells whether it still looks like itself.
class TargetLooks {
public:
    /// The size of all patches.
    explicit TargetLooks(cv::Size patch) : matcher_(patch) {}

    /// The sample takes the place of the newest one, or else of the oldest once there are twenty.
    void Add(const cv::Mat& patch, bool replacesNewest);

    /// Whether there are enough samples for the two questions.
    [[nodiscard]] bool CanJudge() const;
    /// Whether a target that looked right until now doesn't any more.
    [[nodiscard]] bool HasChanged() const;
    /// Whether a target that didn't look right does so again.
    [[nodiscard]] bool IsRecognised() const;

    /// The oldest comes first.
    [[nodiscard]] const std::vector<TargetSample>& Samples() const { return samples_; }
    /// Of the newest sample to the first one of all, each time that the target could be judged.
    [[nodiscard]] const Trend& LikenessToFirst() const { return likenessToFirst_; }
    /// The same to three of the samples, from the oldest to one of middle age.
    [[nodiscard]] const Trend& LikenessToOlder() const { return likenessToOlder_; }

private:
    [[nodiscard]] TargetSample& placeForNext(bool replacesNewest);
    [[nodiscard]] float likenessOfNewest(const CorrelationSample& other);
    void compareNewest();

    CorrelationMatcher matcher_;
    cv::Mat gradients_;
    std::vector<TargetSample> samples_;
    CorrelationSample first_;
    ColourAgreement colours_;
    Trend likenessToFirst_, likenessToOlder_;
    double olderEdges_ = 0;  ///< The mean of the older half of the samples.
};

}  // namespace vexa
