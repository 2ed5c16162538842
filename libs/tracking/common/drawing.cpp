#include "tracking/common/drawing.h"

#include <algorithm>
#include <cmath>

#include <opencv2/core.hpp>
#include <opencv2/imgproc.hpp>

#include "vision/common/constants.h"

namespace vexa {
namespace {

const cv::Scalar kWhite = cv::Scalar::all(255);
const cv::Point kOrigin(150, 520);
constexpr double kPlotWidth = 1000;
constexpr double kPlotHeight = 400;

void write(cv::Mat& plot, const std::string& text, cv::Point place, double size,
           const cv::Scalar& colour = kWhite) {
    cv::putText(plot, text, place, cv::FONT_HERSHEY_SIMPLEX, size, colour, size < 1 ? 1 : 2);
}

/// On the plot for a place and a height from 0 to 1.
cv::Point onPlot(double place, double height) {
    // Unlike clamp, these two also make a number of what isn't one.
    const double limited = std::fmin(std::fmax(height, -1), 1);
    return {static_cast<int>(kOrigin.x + place * kPlotWidth),
            static_cast<int>(kOrigin.y - limited * kPlotHeight)};
}

void drawTicks(cv::Mat& plot, int length, double highest) {
    const int last = length - 1;
    const int step = length < 5 ? length : std::max(length / 10, 1);
    for (int tick = 0;; tick = std::min(tick + step, last)) {
        const cv::Point place = onPlot(static_cast<double>(tick) / last, 0);
        cv::line(plot, place, place + cv::Point(0, 5), kWhite, 2);
        write(plot, std::to_string(tick), place + cv::Point(-10, 30), 0.5);
        if (tick == last) break;
    }
    for (int i = 0; i <= 5; ++i)
        write(plot, cv::format("%.1f", highest * i / 5), {100, onPlot(0, i / 5.).y + 6}, 0.5);
}

cv::Mat heatmap(const cv::Mat& values, int colours) {
    cv::Mat shades;
    cv::normalize(values, shades, 0, 255, cv::NORM_MINMAX, CV_8U);
    cv::applyColorMap(shades, shades, colours);
    return shades;
}

}  // namespace

cv::Scalar GetPaletteColor(int index) {
    return kPalette[static_cast<unsigned>(index) % kPalette.size()];
}

cv::Mat DrawCurves(const std::vector<std::vector<double>>& curves) {
    cv::Mat plot(640, 1300, CV_8UC3, cv::Scalar::all(100));
    int length = 0;
    double highest = 0;
    for (const std::vector<double>& curve : curves) {
        length = std::max(length, static_cast<int>(curve.size()));
        for (const double value : curve)
            highest = std::max(highest, value);
    }
    cv::line(plot, kOrigin, {1225, kOrigin.y}, kWhite, 2);
    write(plot, "x", {1225, 540}, 1);
    cv::line(plot, kOrigin, {kOrigin.x, 60}, kWhite, 2);
    write(plot, "y", {kOrigin.x, 40}, 1);
    if (length < 2 || highest <= 0) return plot;

    drawTicks(plot, length, highest);
    for (int i = 0; i < std::ssize(curves); ++i) {
        const cv::Scalar colour = GetPaletteColor(i);
        const auto point = [&](int sample) {
            return onPlot(static_cast<double>(sample) / (length - 1), curves[i][sample] / highest);
        };
        for (int sample = 1; sample < std::ssize(curves[i]); ++sample)
            cv::line(plot, point(sample - 1), point(sample), colour, 2);
        write(plot, std::to_string(i + 1), {180 + 30 * i, 90}, 1, colour);
    }
    return plot;
}

cv::Mat ToJetHeatmap(const cv::Mat& values) {
    return heatmap(values, cv::COLORMAP_JET);
}

cv::Mat ToHotHeatmap(const cv::Mat& values) {
    return heatmap(values, cv::COLORMAP_HOT);
}

}  // namespace vexa
