/*
 * Turns a controller's failures into a status code and a log line. The two box checks differ for
 * thin targets: 4 by 20 pixels fails `checkTarget` but passes `checkThinTarget`.
 */
#include "tracking/controllers/refusals.h"

#include "tracking/controllers/plane_tracker.h"
#include "vision/common/log.h"

namespace vexa {

int refuse(const char* line) {
    VEXA_LOG_E("%s", line);
    return status::kRefused;
}

int countFailure(int& failures, int limit) {
    // The counter is the caller's, and nothing here sets it back. With a limit of 3, two calls
    // return missing and the third returns lost.
    if (++failures < limit) return status::kTargetMissing;
    // Equality keeps later calls, which still return lost, from repeating the line.
    if (failures == limit) VEXA_LOG_I("keep lost recovery %d times, but no success.", failures);
    return status::kTargetLost;
}

int checkTarget(const cv::Mat& image, const cv::Rect2d& box, const char* linePrefix) {
    constexpr int kTooSmall = 5;
    const char* fault = nullptr;
    if (image.cols <= kTooSmall || image.rows <= kTooSmall)
        fault = "longterm tracker init is failed.";
    else if (!(box.width > kTooSmall && box.height > kTooSmall))
        fault = "target bbox is too small.";
    if (!fault) return status::kOk;
    VEXA_LOG_E("%s%s", linePrefix, fault);
    return status::kRefused;
}

int checkThinTarget(const cv::Mat& image, const cv::Rect2d& box) {
    if (image.empty()) return refuse("longterm tracker init is failed.");
    return box.width + box.height > 10 ? status::kOk : refuse("target bbox is too small.");
}

}  // namespace vexa
