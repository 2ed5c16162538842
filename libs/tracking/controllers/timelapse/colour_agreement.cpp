#include "tracking/controllers/timelapse/colour_agreement.h"

#include <numeric>

#include <opencv2/imgproc.hpp>

#include "tracking/single/kernels/colours.h"

namespace vexa {
namespace {

constexpr std::size_t kRecent = 8;

constexpr int kBins = 6;  ///< For the hue as well as for the saturation.
constexpr float kHuesPerBin = 30;
constexpr float kSaturationsPerBin = 43;
constexpr float kDark = 30;  ///< Below this value a pixel has no colour to speak of.

/// How many pixels have each hue and saturation, and how many are dark.
cv::Mat1f countColours(const cv::Mat& hsv) {
    cv::Mat1f counts(1, kBins * kBins + 1, 0.f);
    auto* const count = counts.ptr<float>();
    for (int row = 0; row < hsv.rows; ++row) {
        const auto* pixel = hsv.ptr<cv::Vec3f>(row);
        for (const auto* const end = pixel + hsv.cols; pixel != end; ++pixel) {
            const auto& [hue, saturation, value] = pixel->val;
            const int bin = kBins * static_cast<int>(hue / kHuesPerBin) +
                            static_cast<int>(saturation / kSaturationsPerBin);
            ++count[value < kDark ? kBins * kBins : bin];
        }
    }
    return counts;
}

}  // namespace

void ColourAgreement::Add(const cv::Mat& picture) {
    BgrToHsvFloat(picture, hsv_);
    const cv::Mat1f counts = countColours(hsv_);
    if (first_.empty()) first_ = counts;
    recent_.push_back(static_cast<float>(cv::compareHist(first_, counts, cv::HISTCMP_CORREL)));
    if (recent_.size() > kRecent) recent_.pop_front();
}

float ColourAgreement::Recent() const {
    return std::accumulate(recent_.begin(), recent_.end(), 0.f) / static_cast<float>(recent_.size());
}

}  // namespace vexa
