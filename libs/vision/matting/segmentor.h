#pragma once

#include <opencv2/core/mat.hpp>

namespace vexa {

struct SegmentationResult {
    /// One channel of floats at the model's size: 1 is a person, 0 the background. Each call makes a new
    /// matrix, so the caller may keep and change it.
    cv::Mat mask;
};

/// Tells the people in a video from what is behind them. One thread at a time.
class Segmentor {
public:
    virtual ~Segmentor() = default;

    /// 0 when ready. Otherwise the segmentor is of no use, and `Segment` returns this status.
    [[nodiscard]] virtual int GetStatus() const = 0;
    /// The size at which the model sees the frame.
    [[nodiscard]] virtual cv::Size GetInputSize() const = 0;
    /// Frames must come in the order in which they are shown, since each matte builds on the one before.
    /// Returns 0, 2 for an empty frame, or the engine's code; a failure leaves the result as it was.
    [[nodiscard]] virtual int Segment(const cv::Mat& frame, SegmentationResult* result) = 0;
};

}  // namespace vexa
