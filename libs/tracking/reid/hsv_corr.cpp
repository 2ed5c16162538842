#include "tracking/reid/hsv_corr.h"

#include <algorithm>

#include <opencv2/imgproc.hpp>

#include "tracking/engines/pictures.h"
#include "tracking/geometry/boxes.h"
#include "vision/common/log.h"

namespace vexa {
namespace {

/// A box is resized to this length of its longer side, so that small and large ones count alike.
constexpr double kLength = 128;

constexpr int kHues = 7;
constexpr int kSaturations = 5;
constexpr int kDark = kHues * kSaturations;
constexpr int kGrey = kDark + 1;
constexpr int kBins = kGrey + 1;

int binOf(const cv::Vec3b& hsv) {
    const auto [hue, saturation, value] = hsv.val;
    if (value < 45) return kDark;
    if (saturation < 30) return kGrey;
    return hue * kHues / 180 * kSaturations + (saturation - 1) * kSaturations / 255;
}

}  // namespace

float HSVCorr::GetCorr() const {
    std::vector<float> first;
    std::vector<float> second;
    for (std::size_t bin = 0; bin < std::min(template_.size(), candidate_.size()); ++bin) {
        if (template_[bin] + candidate_[bin] <= kLength / kBins) continue;
        first.push_back(template_[bin]);
        second.push_back(candidate_[bin]);
    }
    if (first.empty()) {
        VEXA_LOG_W("calcHist failed, please check your code.");
        return 0;
    }
    return static_cast<float>(cv::compareHist(first, second, cv::HISTCMP_CORREL));
}

/// The number of pixels in each bin. Empty if the box shows nothing of the image.
std::vector<float> HSVCorr::coloursOf(const cv::Mat& image, const cv::Rect2d& box) {
    const cv::Rect region = pixelsOf(box, image.size());
    if (region.empty() || util::checkColourImage(image) != 0) return {};
    const double scale = kLength / std::max(region.width, region.height);
    const cv::Size size(std::max(cvRound(region.width * scale), 1),
                        std::max(cvRound(region.height * scale), 1));
    cv::Mat3b hsv;
    cv::resize(util::toBgr(image(region)), hsv, size);
    cv::cvtColor(hsv, hsv, cv::COLOR_BGR2HSV);
    std::vector<float> counts(kBins);
    for (const cv::Vec3b& pixel : hsv)
        ++counts[binOf(pixel)];
    return counts;
}

}  // namespace vexa
