/*
 * Follows a ball with a visual tracker and falls back on a detector when that tracker's score
 * drops. `Init` loads the detector, starts the visual tracker and stores a hue histogram of the
 * ball, which doubles as the sign that a ball is followed. In an unsure frame `Update` counts the
 * failure, then accepts a detection of similar hues that overlaps the tracked box or, after some
 * frames, lies near it, and restarts the tracker there. New settings end the tracking until the
 * next `Init`.
 */
#include "tracking/controllers/longterm/long_term_ball_tracker.h"

#include <opencv2/imgproc.hpp>

#include "tracking/common/hue_histogram.h"
#include "tracking/configurations/config.h"
#include "tracking/controllers/longterm/visual_tracker.h"
#include "tracking/controllers/refusals.h"
#include "tracking/detection/detections.h"
#include "tracking/engines/pictures.h"
#include "tracking/geometry/boxes.h"
#include "vision/common/constants.h"
#include "vision/common/log.h"

namespace vexa {
namespace {

constexpr double kSameHues = 0.6;  ///< The largest Bhattacharyya distance.

/// Empty if the box shows nothing of the image.
cv::Mat huesOf(const cv::Mat& image, const cv::Rect2d& box) {
    constexpr int kSide = 50;
    const cv::Rect visible = pixelsOf(box, image.size());
    if (visible.empty() || util::checkColourImage(image) != status::kOk) return {};
    cv::Mat crop;
    cv::resize(util::toBgr(image(visible)), crop, {kSide, kSide});
    return NormalizedHueHistogram(crop);
}

}  // namespace

int LongTermBallTracker::SetParameter(const std::string& path, const std::string& modelDirectory) {
    return configure(*tracker_, path, modelDirectory, [&](const Settings& file) {
        const Settings models = file["LongtermBallTracker"]["model_path"];
        const Settings param = file["LongtermBallTracker"]["param"];
        // A copy keeps what the file doesn't set, such as `siamrpn` and `detector_model_id`. It is
        // filled completely before `stop`, so the current ball is dropped only once all values are
        // read.
        LongTermBallTrackerConfig next = config_;
        next.detector_model = models.modelFile("detector_model");
        next.detector_engine = models.engine("detector_engine");
        next.max_unknown_try_num = param.integer("max_unknown_try_num");
        next.det_score_thr = param.number("det_score_thr");
        next.valid_conf = param.number("valid_conf");
        stop();
        config_ = next;
    });
}

int LongTermBallTracker::SetParameterFromObject(const TrackerConfig& config) {
    const auto* own = dynamic_cast<const LongTermBallTrackerConfig*>(&config);
    if (!own) return status::kRecordNotSupported;
    stop();
    config_ = *own;
    return tracker_->ReadParam({.siamrpn = config_.siamrpn});
}

void LongTermBallTracker::stop() {
    hues_.release();
    // Without this `loadDetector` would go on using the detector built from the former model and
    // threshold.
    detector_.reset();
}

int LongTermBallTracker::loadDetector() {
    // A working detector serves for later balls too. One that failed to load is built anew at the
    // next `Init`.
    if (detector_ && detector_->GetStatus() == status::kOk) return status::kOk;
    mmdet::MMDetectionConfig config(mmdet::MMDetectionTask::kBall, 0, "");
    config.model_id = config_.detector_model_id;
    config.post_process.score_threshold = config_.det_score_thr;
    config.post_process.max_per_class = 30;
    detector_ = engines_.makeDetector(config_.detector_model, config, config_.detector_engine);
    return detector_->GetStatus() == status::kOk ? status::kOk : refuse("Failed to create detector.");
}

int LongTermBallTracker::Init(const cv::Mat& image, std::int64_t frameIndex, const cv::Rect2d& box,
                              const std::string& targetClass) {
    if (const int refusal = checkThinTarget(image, box)) return refusal;
    VEXA_LOG_I("Initialize LongTermBallTracker at frame %ld, with box: [%f, %f] from [%f, %f].",
               printedIndex(frameIndex), box.width, box.height, box.x, box.y);
    // From here on a refusal leaves no ball followed, and `Update` refuses as well. A target
    // turned down by the check above leaves the former ball in place.
    hues_.release();
    if (targetClass != label::kBall) return refuse("target class is not ball.");
    // Such tests rely on `status::kOk` being 0.
    if (const int failure = loadDetector()) return failure;
    if (tracker_->Init(image, box) != status::kOk) return refuse("failed to init tracker algorithm.");
    hues_ = huesOf(image, box);
    unsureFrames_ = 0;
    return status::kOk;
}

int LongTermBallTracker::Update(const cv::Mat& image, std::int64_t frameIndex, const cv::Rect2d& box) {
    VEXA_LOG_TRACE("Tracking frame %ld.", printedIndex(frameIndex));
    if (hues_.empty()) return refuse("tracking target is not a ball");
    float score = 0;
    if (const int failure = follow(*tracker_, image, box, box_, score)) return failure;
    if (score >= config_.valid_conf) {
        unsureFrames_ = 0;
        return status::kOk;
    }
    // Counted before the search, which reads `unsureFrames_` to decide how far it may look.
    if (countFailure(unsureFrames_, config_.max_unknown_try_num) == status::kTargetLost)
        return status::kTargetLost;
    const std::optional<cv::Rect2d> ball = ReInitFromLowConf(image);
    if (!ball || tracker_->Init(image, *ball) != status::kOk) return status::kTargetMissing;
    // `unsureFrames_` isn't reset here: only a sure score does that, so a ball that is found again
    // and again without one still ends as lost. The histogram is taken anew and follows gradual
    // changes of the light.
    box_ = *ball;
    hues_ = huesOf(image, box_);
    return status::kOk;
}

std::optional<cv::Rect2d> LongTermBallTracker::ReInitFromLowConf(const cv::Mat& image) {
    std::vector<ObjectDetection> balls = detectClass(*detector_, image, label::kBall);
    std::erase_if(balls, [&](const ObjectDetection& one) {
        const cv::Mat hues = huesOf(image, one.box);
        // A detection outside the image has no histogram and is dropped before the comparison,
        // which needs two of the same size.
        return hues.empty() || cv::compareHist(hues, hues_, cv::HISTCMP_BHATTACHARYYA) > kSameHues;
    });
    const BestOverlap best = findBestOverlap(balls, box_);
    if (best.iou > kLeastOverlap) return clippedTo(balls[best.index].box, image.size());

    // With the default limit of 10 this holds from a count of 2 on. Before that, only a ball
    // overlapping the last box is accepted, as it can't have gone far.
    const bool isAwayForLonger = unsureFrames_ >= 0.2 * config_.max_unknown_try_num;
    if (isAwayForLonger) {
        const auto nearest = keepNearby(balls, box_, {.sureScore = config_.det_score_thr, .diagonals = 3});
        if (nearest) return clippedTo(balls[*nearest].box, image.size());
    }
    return {};
}

}  // namespace vexa
