#pragma once

#include <deque>

namespace vexa {

/// Learns which distance tells matches from others. It fits a bell curve to the distances of either kind, and
/// moves its threshold towards where the two cross.
class GaussianThresholdEstimator {
public:
    struct Settings {
        double min;
        double max;
        double initial;    ///< Stands until there are enough samples, also outside the bounds.
        double smoothing;  ///< From 0 to 1: how far a new estimate moves the threshold.
        int window;        ///< For how many frames a sample counts.
    };

    explicit GaussianThresholdEstimator(const Settings& settings)
        : settings_(settings), threshold_(settings.initial) {}

    /// Frames never go back.
    void AddPositive(int frame, double distance) { add(positives_, {frame, distance}); }
    void AddNegative(int frame, double distance) { add(negatives_, {frame, distance}); }

    /// Learns from the samples first.
    [[nodiscard]] double GetThreshold();
    [[nodiscard]] double GetMaxThreshold() const { return settings_.max; }

private:
    struct Sample {
        int frame;
        double distance;
    };
    using Samples = std::deque<Sample>;

    void add(Samples& samples, const Sample& sample);
    void dropOld(Samples& samples) const;
    void update();
    [[nodiscard]] double estimateBoundary() const;

    Settings settings_;
    double threshold_;
    int lastFrame_ = 0;
    Samples positives_, negatives_;
};

}  // namespace vexa
