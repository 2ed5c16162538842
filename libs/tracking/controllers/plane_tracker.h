#pragma once

#include <cstdint>
#include <string>

#include <opencv2/core/mat.hpp>

#include "tracking/single/tracker_algorithm.h"

namespace vexa {

namespace status {
inline constexpr int kTargetLost = 2;     ///< The controller has given its target up.
inline constexpr int kTargetMissing = 3;  ///< The target isn't in this frame, and the search goes on.
inline constexpr int kRecordNotSupported = 5;
}  // namespace status

struct TrackerConfig;

/// A controller: follows one target through a video, as a rule with a `TrackerAlgorithm`, and with detectors
/// that find the target again. It is configured in one of the two ways, started with `Init`, and updated with
/// each further frame. Every call returns 0 or a code, and none throws. One thread at a time.
///
/// A frame's index is a time in milliseconds for the controllers whose limits are times.
class PlaneTracker {
public:
    virtual ~PlaneTracker() = default;

    /// Reads a JSON file. `modelDirectory` is put in front of each model's name as it stands.
    [[nodiscard]] virtual int SetParameter(const std::string& /*path*/,
                                           const std::string& /*modelDirectory*/) {
        return status::kOk;
    }
    /// A record of another class than the controller's own isn't supported either.
    [[nodiscard]] virtual int SetParameterFromObject(const TrackerConfig& /*config*/) {
        return status::kRecordNotSupported;
    }
    [[nodiscard]] int IsAvailable() const { return 1; }

    /// May come again at any time, for another target. The class is one of `vexa::label`.
    [[nodiscard]] virtual int Init(const cv::Mat& image, std::int64_t frameIndex, const cv::Rect2d& box,
                                   const std::string& targetClass) = 0;
    /// `box` is as a rule the last tracked box.
    [[nodiscard]] virtual int Update(const cv::Mat& image, std::int64_t frameIndex,
                                     const cv::Rect2d& box) = 0;
    [[nodiscard]] virtual cv::Rect2d GetTrackedBox() const = 0;
};

/// A frame's index as the log's lines print it with "%ld": its low 32 bits.
[[nodiscard]] inline long printedIndex(std::int64_t frameIndex) {
    return static_cast<std::int32_t>(frameIndex);
}

}  // namespace vexa
