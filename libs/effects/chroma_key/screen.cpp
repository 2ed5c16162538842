#include "effects/chroma_key/screen.h"

#include <algorithm>
#include <array>

#include <opencv2/imgproc.hpp>

#include "effects/blur/i420.h"

namespace qorm::bokeh_blur {
namespace {

constexpr int kColumns = 64, kRows = 36;  // Of samples.

/// How far each sample's chroma is from grey, in U and V. Beyond a limit only the hue counts: a screen may be
/// pale or vivid, and pure green and blue are keys as well.
cv::Mat2f chromaSamples(const cv::Mat& i420) {
    constexpr double kMostColourful = 65;
    const I420Planes picture(i420);
    cv::Mat u, v;
    cv::Mat2f samples;
    cv::resize(picture.u, u, {kColumns, kRows}, 0, 0, cv::INTER_NEAREST);
    cv::resize(picture.v, v, {kColumns, kRows}, 0, 0, cv::INTER_NEAREST);
    MergeImages(u, v).convertTo(samples, CV_32F, 1, -128);
    for (cv::Vec2f& chroma : samples)
        chroma *= std::min(kMostColourful / cv::norm(chroma), 1.0);
    return samples;
}

cv::Vec2f chromaOfKey(const cv::Scalar& key) {
    cv::Mat i420;
    cv::cvtColor(cv::Mat(2, 2, CV_8UC3, key), i420, cv::COLOR_RGB2YUV_I420);
    return chromaSamples(i420)(0, 0);
}

/// What is behind the people in a column of samples.
enum class Behind { Screen, Room, Unseen };

/// A screen comes down from the upper edge, and once it has ended there is hardly more of it below: a little
/// between a raised arm and the shoulder.
Behind behindPeople(const cv::Mat1b& isScreen) {
    constexpr int kTop = kRows / 5, kLittle = kRows / 10;
    int below = 0, before = 0;  // Samples of screen, and of what has them below it.
    for (int y = kRows - 1; y >= 0; --y) {
        if (isScreen(y)) {
            ++below;
        } else if (below > kLittle) {
            ++before;
        }
    }
    if (before > kLittle) return Behind::Room;
    return cv::countNonZero(isScreen.rowRange(0, kTop)) == kTop ? Behind::Screen : Behind::Unseen;
}

}  // namespace

double shareOfScreen(const cv::Mat& i420, const cv::Scalar& key) {
    constexpr double kReach = 0.72;  // Of the way to grey. In little light a screen is nearly that.
    const cv::Vec2f ofKey = chromaOfKey(key);
    const double reach = kReach * cv::norm(ofKey);
    const cv::Mat2f samples = chromaSamples(i420);
    cv::Mat1b isScreen(kRows, kColumns);
    std::transform(samples.begin(), samples.end(), isScreen.begin(),
                   [&](const cv::Vec2f& chroma) { return cv::norm(chroma - ofKey) < reach; });
    std::array<Behind, kColumns> columns{};
    for (int x = 0; x < kColumns; ++x)
        columns.at(x) = behindPeople(isScreen.col(x));
    const auto first = std::ranges::find(columns, Behind::Screen);
    if (first == columns.end()) return 0;
    // People have screen on both sides. What reaches up at the picture's edge is the room.
    const auto last = std::find(columns.rbegin(), columns.rend(), Behind::Screen).base();
    return static_cast<double>(std::count(first, last, Behind::Screen)) /
           static_cast<double>(kColumns - std::count(first, last, Behind::Unseen));
}

}  // namespace qorm::bokeh_blur
