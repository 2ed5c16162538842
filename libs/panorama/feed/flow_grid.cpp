/*
 * Chooses the points at which an overlap's flow is read. Most steps get a plain grid; the upper
 * ring and the zenith of a sphere lose the points without texture, judged on a shrunk strip by its
 * Laplacian and its bright areas.
 */
#include "panorama/feed/flow_grid.h"

#include <algorithm>

#include <opencv2/imgproc.hpp>

namespace qorm::elasticflow {
namespace {

/// Texture is judged in a picture that is this many times smaller.
constexpr int kTextureShrink = 4;
// The least Laplacian response, on a scale of 0 to 255, that counts as texture.
constexpr int kLeastTexture = 8;

cv::Mat shrunk(const cv::Mat& image) {
    cv::Mat small;
    cv::resize(image, small, {}, 1.0 / kTextureShrink, 1.0 / kTextureShrink);
    return small;
}

/// White and pale areas, such as lamps and clouds, whose flow can't be trusted.
cv::Mat brightAreas(const cv::Mat& colour, const StitchSettings& settings) {
    constexpr int kBright = 180;
    const int palest = settings.layout.layout_code_ == CaptureLayout::kSphereOf25 ? 160 : 128;
    const bool isRgb = settings.format.pixel_format_ == ePixelFormat::RGB24;
    cv::Mat white, hsv, pale, areas;
    // The fourth lower bound is 0, so the alpha of a four-channel picture doesn't matter.
    cv::inRange(colour, cv::Scalar(kBright, kBright, kBright, 0), cv::Scalar::all(255), white);
    cv::cvtColor(colour, hsv, isRgb ? cv::COLOR_RGB2HSV : cv::COLOR_BGR2HSV);
    cv::inRange(hsv, cv::Scalar(0, 0, kBright), cv::Scalar(128, palest, 255), pale);
    // Eroding removes specks too small to hold the 3 by 3 kernel.
    cv::erode(white | pale, areas, cv::Mat());
    return areas;
}

/// A small mask of where the strip has texture.
cv::Mat texturedAreas(const OverlapStrip& strip, const StitchSettings& settings) {
    const int code = settings.layout.layout_code_;
    cv::Mat texture;
    // Eight bits cut negative responses to 0, so one side of an edge answers; the dilation spreads
    // it to the neighbours.
    cv::Laplacian(shrunk(strip.gray), texture, CV_8U);
    cv::dilate(texture, texture, cv::Mat());
    // Blanked after the dilation, so that texture spread into a bright area is removed too.
    if (code != CaptureLayout::kSphereOf18) texture.setTo(0, brightAreas(shrunk(strip.colour), settings));
    if (code == CaptureLayout::kSphereOf25) cv::dilate(texture, texture, cv::Mat());
    return texture >= kLeastTexture;
}

bool isMostlyTextured(const cv::Mat& textured, const cv::Mat& overlapCode) {
    cv::Mat code;
    cv::resize(overlapCode, code, textured.size());
    // The share is taken of the whole strip, not of the overlap: a mask of 100 by 40 needs 2000
    // textured pixels.
    return 2 * cv::countNonZero(textured & (code > 1)) >= textured.size().area();
}

// Width 100, margin 10 and spacing 20 give x = 10, 30, 50 and 70, as 90 is already in the margin.
// A strip no larger than its two margins gives no points. The spacing must be positive for the
// loops to end.
std::vector<cv::Point> regularGrid(cv::Size size, int spacing, int margin) {
    std::vector<cv::Point> points;
    for (int y = margin; y < size.height - margin; y += spacing) {
        for (int x = margin; x < size.width - margin; x += spacing)
            points.emplace_back(x, y);
    }
    return points;
}

}  // namespace

std::vector<cv::Point> flowGrid(const OverlapStrip& strip, int step, const StitchSettings& settings) {
    const int count = settings.layout.num_images_;
    int spacing = settings.flow_grid_step_;
    int margin = settings.flow_margin_;
    const bool isZenith = closesZenith(count, step);
    if (!isInUpperRing(count, step) && !isZenith) return regularGrid(strip.gray.size(), spacing, margin);

    const cv::Mat1b textured = texturedAreas(strip, settings);
    if (count == 25) {
        margin /= 2;
        // Little texture will cost many points, so a grid twice as dense makes up for it.
        if (!isMostlyTextured(textured, strip.code)) spacing /= 2;
    }
    std::vector<cv::Point> points = regularGrid(strip.gray.size(), spacing, margin);
    std::erase_if(points, [&](cv::Point point) {
        // The shrunk size is rounded: a width of 101 becomes 25 columns, and x = 100 would read
        // column 25, so it is held at 24.
        return !textured(std::min(point.y / kTextureShrink, textured.rows - 1),
                         std::min(point.x / kTextureShrink, textured.cols - 1));
    });
    return points;
}

}  // namespace qorm::elasticflow
