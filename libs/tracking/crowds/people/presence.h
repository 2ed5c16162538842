#pragma once

#include <vector>

#include <opencv2/core/types.hpp>

namespace vexa::mot_frame {

/// In which frames a track was seen. It knows boxes only where a run of frames begins and ends, so it grows
/// with the interruptions and not with the time, and no further than to 64 runs.
class Presence {
public:
    Presence(int frame, const cv::Rect2d& box) : runs_{{frame, frame, box, box}} {}

    /// Frames come in ascending order.
    void Add(int frame, const cv::Rect2d& box);
    /// As if it had been seen wherever either was.
    void Absorb(const Presence& other);

    [[nodiscard]] int LastFrame() const { return runs_.back().last; }
    [[nodiscard]] const cv::Rect2d& LastBox() const { return runs_.back().lastBox; }
    [[nodiscard]] bool WasInterrupted() const { return runs_.size() > 1; }
    /// Whether one person can have been both: never in one frame, and without a jump from one frame to the
    /// next.
    [[nodiscard]] bool Complements(const Presence& other) const;

private:
    struct Run {
        int first;
        int last;
        cv::Rect2d firstBox;
        cv::Rect2d lastBox;
    };

    static bool jumps(const Run& earlier, const Run& later);
    void joinOldest();

    std::vector<Run> runs_;
};

}  // namespace vexa::mot_frame
