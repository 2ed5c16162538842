/*
 * Guards an exchangeable engine: subclasses install one with `use` or record a failure with
 * `useNone`, and `Init` and `Update` check the input and the state before they pass a call on.
 */
#include "tracking/single/siamese_tracker.h"

#include "tracking/engines/pictures.h"
#include "vision/common/log.h"

namespace vot {

namespace status = vexa::status;

// An engine that failed to load is kept too, but its status stops `Init` and `Update` before they
// call it.
int SiameseTracker::use(std::unique_ptr<SiameseEngine> engine) {
    engine_ = std::move(engine);
    return status_ = engine_->status();
}

int SiameseTracker::useNone(int status) {
    engine_.reset();
    return status_ = status;
}

int SiameseTracker::check(const cv::Mat& image, const cv::Rect2d& box, const char* action) const {
    if (vexa::isTrackable(image, box)) return status::kOk;
    VEXA_LOG_E("invalid input box.");
    VEXA_LOG_E("%s %s failed.", name_, action);
    return status::kInvalidTrack;
}

int SiameseTracker::Init(const cv::Mat& image, const cv::Rect2d& box) {
    if (const int result = check(image, box, "init")) return result;
    if (const int result = vexa::util::checkColourImage(image)) return result;
    if (status_ != status::kOk) {
        VEXA_LOG_E("%s init failed.", name_);
        return status_;
    }
    const int result = engine_->start(image, box);
    // Asks the engine, since a failed start may have cost it its target. The returns above leave
    // an earlier target in place.
    isInitialised_ = engine_->hasTarget();
    return result;
}

int SiameseTracker::Update(const cv::Mat& image, const cv::Rect2d& box, cv::Rect2d& result,
                           float& confidence) {
    if (const int refusal = check(image, box, "Update")) return refusal;
    if (!isInitialised_) {
        VEXA_LOG_E("%s is not initialized.", name_);
        return status::kInvalidTrack;
    }
    // Must come before the engine is used: after `useNone` there is none, though `isInitialised_`
    // may still be true from before.
    if (status_ != status::kOk) return status_;
    if (vexa::util::checkColourImage(image) != status::kOk) return status::kImageProcessFailed;

    Finding finding;
    // On failure the caller's `result` and `confidence` stay untouched.
    if (const int failure = engine_->follow(image, box, finding)) return failure;
    // The caller hands the box back, and a single bit beyond the image's edge would then end the track.
    result = finding.box & cv::Rect2d({}, cv::Size2d(image.size()));
    confidence = finding.confidence;
    return status::kOk;
}

}  // namespace vot
