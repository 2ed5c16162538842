/*
 * Compares two pictures at many shifts at once, by multiplying their spectra instead of sliding
 * one over the other. Both spectra come from the same padded buffer, which `Score` needs only for
 * its size.
 */
#include "tracking/single/kernels/correlation_matcher.h"

#include <algorithm>

#include <opencv2/core.hpp>

namespace vexa {

CorrelationMatcher::CorrelationMatcher(cv::Size size) : size_(size) {
    const auto padded = [](int side) { return cv::getOptimalDFTSize(side + side / 2); };
    // OpenCV refuses to leave empty rows out of a single column.
    padded_ = cv::Mat::zeros(padded(size.height), std::max(padded(size.width), 2), CV_32F);
}

void CorrelationMatcher::ComputeSpectra(CorrelationSample& sample) {
    // Only this corner is ever written, so the margin stays 0 from picture to picture.
    sample.grey.copyTo(padded_({{}, size_}));
    cv::dft(padded_, sample.spectrum, 0, size_.height);
}

float CorrelationMatcher::Score(const CorrelationSample& a, const CorrelationSample& b) {
    cv::mulSpectrums(a.spectrum, b.spectrum, correlation_, 0, true);
    cv::dft(correlation_, correlation_, cv::DFT_INVERSE | cv::DFT_SCALE);
    // Shifts to the left and upwards lie at the far ends.
    const auto shifts = [](int side, int padded) {
        // A side of 64, padded to 96, gives the shifts 0 to 31 and, from element 64 on, -32 to -1.
        return std::array{cv::Range(0, side - side / 2), cv::Range(padded - side / 2, padded)};
    };
    double highest = 0;
    for (const cv::Range& rows : shifts(size_.height, padded_.rows)) {
        for (const cv::Range& columns : shifts(size_.width, padded_.cols)) {
            double value = 0;
            // A side of 1 has no shifts to the left or upwards.
            if (!rows.empty() && !columns.empty())
                cv::minMaxLoc(correlation_(rows, columns), nullptr, &value);
            highest = std::max(highest, value);
        }
    }
    // The squares of a picture with mean 0 and deviation 1 sum up to its area.
    return static_cast<float>(highest / size_.area());
}

}  // namespace vexa
