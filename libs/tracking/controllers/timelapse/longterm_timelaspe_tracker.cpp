/*
 * Follows a thing with a visual tracker and checks on sampled frames whether the tracked patch
 * still looks like the target. `Init` must succeed first, since it makes the `looks_` without
 * which `Update` refuses. Each accepted update moves the visual tracker; on sampled frames its
 * patch goes to `looks_`, whose answer switches between following and recovering. That state holds
 * between samples too: it decides where the next sample is stored, which box is reported and which
 * status is returned.
 */
#include "tracking/controllers/timelapse/longterm_timelaspe_tracker.h"

#include <utility>

#include "tracking/controllers/refusals.h"
#include "tracking/controllers/timelapse/sample_view.h"
#include "vision/common/log.h"

namespace vexa {
namespace {

using namespace std::chrono_literals;

constexpr int kOpeningFrames = 20;
constexpr int kFramesPerSample = 6;
constexpr std::chrono::milliseconds kLongestRecovery = 4s;

vot::StapleTrackerv2Params visualSettings() {
    vot::StapleTrackerv2Params settings;
    settings.scale->step = 1.005;  // What stays in its place hardly changes its size.
    return settings;
}

int printed(std::chrono::milliseconds time) {
    return static_cast<int>(time.count());
}

bool isTooSmall(const cv::Rect2d& box) {
    return box.width < 5 || box.height < 5;
}

}  // namespace

LongtermTimelaspeTracker::LongtermTimelaspeTracker(const std::shared_ptr<TrackerAlgorithm>&)
    : tracker_(visualSettings()) {
    tracker_.SetUpdateMode(vot::StapleScoreHistory::Mode::EveryFifth);
}

int LongtermTimelaspeTracker::Init(const cv::Mat& image, std::int64_t time, const cv::Rect2d& box,
                                   const std::string&) {
    if (image.empty()) {
        VEXA_LOG_V("Longterm object tracker init failed.");
        return status::kRefused;
    }
    if (isTooSmall(box)) {
        VEXA_LOG_V("Target bbox is too small.");
        return status::kRefused;
    }
    if (tracker_.Init(image, box) != status::kOk) {
        VEXA_LOG_V("Failed to init tracker algorithm.");
        return status::kRefused;
    }
    frame_ = 0;
    now_ = lastGood_ = std::chrono::milliseconds(time);
    isRecovering_ = false;
    VEXA_LOG_I("Frame[%d] Initialize LongtermTimelaspeTracker at %d ms.", frame_, printed(now_));
    // Made anew by each `Init`, so that a new target is never compared with samples of an earlier
    // one.
    looks_.emplace(tracker_.GetTemplateSize());
    takeSample();
    return status::kOk;
}

int LongtermTimelaspeTracker::Update(const cv::Mat& image, std::int64_t time, const cv::Rect2d& box) {
    if (!looks_) return refuse("LongtermTimelaspeTracker: the tracker is not initialized.");
    now_ = std::chrono::milliseconds(time);
    // Refused frames count too. If one of the first twenty is refused, there are nineteen samples
    // at frame 19, and judging begins at frame 25.
    ++frame_;
    if (image.empty()) {
        VEXA_LOG_V("Frame[%d] wrong image, tracker update failed.", frame_);
        return status::kRefused;
    }
    if (isTooSmall(box)) {
        VEXA_LOG_V("Frame[%d] target too small, tracker update failed.", frame_);
        return status::kRefused;
    }
    float confidence = 0;
    if (tracker_.Update(image, box, box_, confidence) != status::kOk) return status::kRefused;

    if (isSampled()) {
        takeSample();
        // A missing target needs no return here: `judge` has set `isRecovering_`, and the end of
        // the method answers for it, on the frames between samples as well.
        if (looks_->CanJudge() && judge() == status::kTargetLost) return status::kTargetLost;
        if (showsSamples_ && isRecovering_) ShowLooks(*looks_);
    }
    if (!isRecovering_) return status::kOk;
    box_ = box;
    return status::kTargetMissing;
}

bool LongtermTimelaspeTracker::isSampled() const {
    // Frames 0 to 19 give the twenty samples that judging needs. Then come 25, 31, 37 and so on,
    // as 25 % 6 = 1.
    return frame_ < kOpeningFrames || frame_ % kFramesPerSample == 1;
}

void LongtermTimelaspeTracker::takeSample() {
    cv::Mat patch;
    tracker_.GetTemplatePatch(patch);
    // A recovery must not push the good samples out.
    looks_->Add(patch, /*replacesNewest=*/isRecovering_);
}

/// Decides by the newest sample. Returns what `Update` would.
int LongtermTimelaspeTracker::judge() {
    if (isRecovering_) return recover();
    if (!looks_->HasChanged()) {
        lastGood_ = now_;
        return status::kOk;
    }
    VEXA_LOG_I("Frame[%d] Start recovering at %d ms...", frame_, printed(now_));
    // The sample that showed the change has already pushed the oldest one out. Those that follow
    // overwrite it until the target is recognised.
    isRecovering_ = true;
    isFinished_ = false;
    attempts_ = 1;
    return status::kTargetMissing;
}

int LongtermTimelaspeTracker::recover() {
    if (looks_->IsRecognised()) {
        VEXA_LOG_I("Frame[%d] Recovered at %d times at %d ms.", frame_, attempts_, printed(now_));
        isRecovering_ = false;
        lastGood_ = now_;
        return status::kOk;
    }
    ++attempts_;
    VEXA_LOG_TRACE("Frame[%d] Try to recover for %d times at %d ms.", frame_, attempts_, printed(now_));
    // Counted from the last good sample, not from the start of the recovery. If that was at 10000
    // ms, the target is missing at 14000 ms and lost at 14001 ms.
    const std::chrono::milliseconds missing = now_ - lastGood_;
    if (missing <= kLongestRecovery) return status::kTargetMissing;
    if (!std::exchange(isFinished_, true))
        VEXA_LOG_I("Frame[%d] Track finish at %d ms. current interval = %d ms.", frame_, printed(now_),
                   printed(missing));
    return status::kTargetLost;
}

}  // namespace vexa
