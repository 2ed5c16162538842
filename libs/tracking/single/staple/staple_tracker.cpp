/*
 * Adds to `StapleBase` the choice of when to learn and a view of what was learned. `Update` first
 * tracks, which records the peak, and then asks the history whether to learn from the same image.
 * Inputs are checked through the two overrides that the base calls.
 */
#include "tracking/single/staple/staple_tracker.h"

#include <cmath>

#include "tracking/engines/pictures.h"
#include "vision/common/log.h"

namespace vot {

namespace status = vexa::status;

StapleTrackerv2::StapleTrackerv2(const StapleTrackerv2Params& params)
    : StapleBase(params, std::make_unique<FeatureChannels>(params.feature, params.translation.cellSize)) {}

int StapleTrackerv2::Init(const cv::Mat& image, const cv::Rect2d& box) {
    const int code = StapleBase::Init(image, box);
    // A refused `Init` leaves the old target in place, so its count of frames goes on too.
    if (code == status::kOk) history_.Reset();
    return code;
}

int StapleTrackerv2::Update(const cv::Mat& image, const cv::Rect2d& box, cv::Rect2d& result,
                            float& confidence) {
    const int code = Track(image, box, result, confidence);
    // After a bad box it learns too, where the target was last.
    if (history_.ShouldUpdate()) UpdateModel(image);
    return code;
}

int StapleTrackerv2::Track(const cv::Mat& image, const cv::Rect2d& box, cv::Rect2d& result,
                           float& confidence) {
    vexa::ResponsePeak peak;
    if (const int code = track(image, box, result, peak)) return code;
    // Reached only with a real peak, so a refused frame changes neither the means nor the count.
    history_.Record(peak);
    confidence = peak.apce;
    return status::kOk;
}

cv::Size StapleTrackerv2::GetTemplateSize() const {
    // The target and a third of what surrounds it: 100 of 150 pixels give 100 + 50 / 3 = 116.
    return targetInPatch() + (learnedPatch().size() - targetInPatch()) / 3;
}

void StapleTrackerv2::GetTemplatePatch(cv::Mat& patch) const {
    const cv::Size size = GetTemplateSize();
    learnedPatch()(cv::Rect(cv::Point((learnedPatch().size() - size) / 2), size)).copyTo(patch);
}

int StapleTrackerv2::CheckInput(const cv::Mat& image, const cv::Rect2d& box) const {
    if (vexa::util::checkColourImage(image) == status::kOk && vexa::isTrackable(image, box))
        return status::kOk;
    VEXA_LOG_E("invalid input box.");
    return status::kInvalidTrack;
}

int StapleTrackerv2::checkShape(const cv::Rect2d& box) const {
    // Padding is taken from both sides alike, so a long thin box can lose its whole short side.
    if (!foregroundOf(box.size()).empty()) return status::kOk;
    VEXA_LOG_E("invalid input box, check height/width.");
    return status::kInvalidTrack;
}

}  // namespace vot
