#include "effects/chroma_key/screen.h"

#include <algorithm>
#include <array>

#include <opencv2/imgproc.hpp>

#include "effects/blur/i420.h"

namespace qorm::bokeh_blur {
namespace {

constexpr int kColumns = 64, kRows = 36;  // Of samples.
constexpr int kTop = kRows / 5, kLittle = kRows / 10;
constexpr int kLeastPerson = kColumns * kRows / 100;

/// Y, U and V, from one edge of the picture to the other, so that nothing beside a screen is overlooked.
cv::Mat3b samplesOf(const cv::Mat& i420) {
    const I420Planes picture(i420);
    cv::Mat3b samples(kRows, kColumns);
    for (int row = 0; row < kRows; ++row) {
        const int y = row * (picture.u.rows - 1) / (kRows - 1);
        for (int column = 0; column < kColumns; ++column) {
            const int x = column * (picture.u.cols - 1) / (kColumns - 1);
            samples(row, column) = {picture.y.ptr(2 * y)[2 * x], picture.u.ptr(y)[x], picture.v.ptr(y)[x]};
        }
    }
    return samples;
}

/// How far a sample is from grey, in U and V. Beyond a limit only the hue counts: a screen may be pale or
/// vivid, and pure green and blue are keys as well.
cv::Vec2f chromaOf(const cv::Vec3b& yuv) {
    constexpr double kMostColourful = 65, kGrey = 128;
    const cv::Vec2d chroma(yuv[1] - kGrey, yuv[2] - kGrey);
    return chroma * std::min(kMostColourful / cv::norm(chroma), 1.0);
}

cv::Vec2f chromaOfKey(const cv::Scalar& key) {
    cv::Mat i420;
    cv::cvtColor(cv::Mat(2, 2, CV_8UC3, key), i420, cv::COLOR_RGB2YUV_I420);
    return chromaOf(samplesOf(i420)(0, 0));
}

/// What is behind the people in a column of samples.
enum class Behind { Screen, Room, Unseen };

/// A screen comes down from the upper edge, and once it has ended there is hardly more of it below: a little
/// between a raised arm and the shoulder.
Behind behindPeople(const cv::Mat1b& isScreen) {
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

double shareOf(const cv::Mat1b& isScreen) {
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

/// How many samples at the left of each row may show what is beside the screen. Its edge comes down from the
/// top, where nothing is before it but for a drooping corner. It may lean inwards, where the screen is seen
/// to go on beside it, and it goes on behind whatever stands there.
std::array<int, kRows> besideLeftEdge(const cv::Mat1b& isScreen) {
    int edge = 0;
    const auto isSeen = [&](int column) {  // Also behind a microphone's arm.
        const cv::Mat1b top = isScreen.col(column).rowRange(1, kTop);
        return cv::countNonZero(top) == top.rows ||
               (top(0) && top(1) && cv::countNonZero(isScreen.col(column)) > kRows / 2);
    };
    while (edge < kColumns && !isSeen(edge))
        ++edge;
    std::array<int, kRows> beside{};
    for (int y = 0; y < kRows; ++y) {
        const bool leans = y > 0 && y + kLittle <= kRows && edge + 1 < kColumns && !isScreen(y, edge) &&
                           cv::countNonZero(isScreen.col(edge + 1).rowRange(y, y + kLittle)) == kLittle;
        edge += leans;
        beside.at(y) = edge > 0 ? edge + 1 : 0;
    }
    return beside;
}

/// See Screen::front.
cv::Mat1f frontOf(const cv::Mat1b& isScreen) {
    cv::Mat1b mirrored;
    cv::flip(isScreen, mirrored, 1);
    const auto left = besideLeftEdge(isScreen), right = besideLeftEdge(mirrored);
    cv::Mat1f front = cv::Mat1f::zeros(kRows, kColumns);
    for (int y = 0; y < kRows; ++y) {
        const int begin = left.at(y), end = kColumns - right.at(y);
        if (begin < end) front.row(y).colRange(begin, end) = 1;
    }
    // A screen that ends at a side may hang askew, and leave a little of the room above it.
    if (cv::countNonZero(front) < kRows * kColumns) front.row(0).setTo(0, isScreen.row(1) & ~isScreen.row(0));
    return front;
}

}  // namespace

Screen findScreen(const cv::Mat& i420, const cv::Scalar& key) {
    constexpr double kReach = 0.72;  // Of the way to grey. In little light a screen is nearly that.
    const cv::Vec2f ofKey = chromaOfKey(key);
    const double reach = kReach * cv::norm(ofKey);
    const cv::Mat3b samples = samplesOf(i420);
    cv::Mat1b isScreen(kRows, kColumns);
    std::transform(samples.begin(), samples.end(), isScreen.begin(),
                   [&](const cv::Vec3b& yuv) { return cv::norm(chromaOf(yuv) - ofKey) < reach; });
    const cv::Mat1f front = frontOf(isScreen);
    return {.share = shareOf(isScreen),
            .front = front,
            .isFree = cv::countNonZero((front == 1) & (isScreen == 0)) < kLeastPerson,
            .yuv = cv::mean(samples, isScreen)};
}

}  // namespace qorm::bokeh_blur
