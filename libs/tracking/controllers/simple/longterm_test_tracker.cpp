/*
 * Moves a box along a sine, whatever the picture shows. `Init` places a square at the image's
 * centre and sets the phase to 0, each `Update` advances the phase by one, and `GetTrackedBox`
 * computes the place from both without changing them.
 */
#include "tracking/controllers/simple/longterm_test_tracker.h"

#include <cmath>
#include <numbers>

#include "tracking/geometry/boxes.h"
#include "vision/common/constants.h"
#include "vision/common/log.h"

namespace vexa {
namespace {

constexpr int kUpdatesPerSwing = 240;
constexpr double kSwingInWidths = 3;

int refuse(const char* reason) {
    VEXA_LOG_E("LongTermTestTracker::%s", reason);
    return status::kRefused;
}

}  // namespace

int LongTermTestTracker::Init(const cv::Mat& image, std::int64_t, const cv::Rect2d& box,
                              const std::string& targetClass) {
    if (targetClass != label::kUnknown) return refuse("Target Class match failed");
    if (image.empty()) return refuse("longterm tracker init is failed.");
    if (box.width <= 5 || box.height <= 5) return refuse("target bbox is too small.");
    // The given box is only checked, not used. In an image 1920 pixels wide the side is 192.
    const double side = image.cols * 0.1;
    initialBox_ = boxAround(cv::Point(image.cols / 2, image.rows / 2), {side, side});
    phase_ = 0;
    return status::kOk;
}

int LongTermTestTracker::Update(const cv::Mat&, std::int64_t, const cv::Rect2d&) {
    if (initialBox_.empty()) return refuse("the tracker is not initialized.");
    phase_ = (phase_ + 1) % kUpdatesPerSwing;
    return status::kOk;
}

cv::Rect2d LongTermTestTracker::GetTrackedBox() const {
    // Phase 60 is a quarter of the swing: the sine is 1, and a box 192 wide stands 576 pixels
    // right of the centre. At phase 180 it is as far to the left.
    const double angle = phase_ * (2 * std::numbers::pi / kUpdatesPerSwing);
    const auto widths = static_cast<float>(kSwingInWidths * std::sin(angle));
    return initialBox_ + cv::Point2d(widths * initialBox_.width, 0);
}

}  // namespace vexa
