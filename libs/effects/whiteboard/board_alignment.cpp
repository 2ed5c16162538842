/*
 * Finds the corners of a whiteboard within a rough box and straightens the board into a picture of
 * a wanted size. Refine scales the box, turns dark lines into segments, lets BoardEdges choose
 * four edges and carries their corners back to the image. WarpToSpecifySize takes four corners,
 * fits a rectangle of their proportions into the target and fetches each of its pixels from the
 * source. Its lookup maps are kept in the object and computed again only when the corners or the
 * rectangle change.
 */
#include "effects/whiteboard/board_alignment.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

#include <opencv2/imgproc.hpp>

#include "effects/whiteboard/board_edges.h"
#include "vision/common/log.h"
#include "vision/common/status.h"

namespace vexa::aimeeting {
namespace {

/// Edges are sought in a copy of the box whose short side has this many pixels.
constexpr float kTargetShortSide = 360;
// In pixels of the image, before scaling, on each side of the box.
const cv::Size kMargin(20, 10);

cv::Mat brightnessOf(const cv::Mat& picture, int medianKernel) {
    cv::Mat grey;
    // Stretches the contrast to the full range, so that the fixed brightness limits further down
    // mean much the same in dim and bright rooms.
    cv::normalize(picture, grey, 0, 255, cv::NORM_MINMAX);
    cv::cvtColor(grey, grey, cv::COLOR_BGR2GRAY);
    cv::medianBlur(grey, grey, medianKernel);
    return grey;
}

/// White where a picture is darker than its surroundings.
cv::Mat darkLinesOf(const cv::Mat& grey, int medianKernel) {
    cv::Mat lines;
    // White means darker by at least 2 than the weighted mean around the pixel. The block must
    // have an odd side, which it has because the median kernel is odd: 7 gives 9.
    cv::adaptiveThreshold(grey, lines, 255, cv::ADAPTIVE_THRESH_GAUSSIAN_C, cv::THRESH_BINARY_INV,
                          medianKernel + 2, 2);
    return lines;
}

/// The usual brightness beside a segment, this many pixels nearer to the middle of the picture.
int brightnessInside(const cv::Mat& grey, const Segment& segment, float distance) {
    constexpr int kSamples = 32;
    const cv::Point2f along = segment.to - segment.from;
    const cv::Point2f middle(grey.cols / 2.0f, grey.rows / 2.0f);
    // A vector at right angles to the segment, of length 1. The segment must not be a single
    // point, or this divides by zero.
    cv::Point2f inwards = cv::Point2f(-along.y, along.x) / cv::norm(along);
    // The sign of the dot product tells whether the vector points to the middle of the picture; if
    // not, it is turned round.
    inwards *= inwards.dot(middle - segment.from) < 0 ? -distance : distance;
    std::array<int, kSamples> samples{};
    for (int i = 0; i < kSamples; ++i) {
        // The half step centres the samples in 32 equal parts, so none lies on the very ends of
        // the segment.
        const cv::Point place = segment.from + along * ((i + 0.5f) / kSamples) + inwards;
        samples[i] = grey.at<std::uint8_t>(std::clamp(place.y, 0, grey.rows - 1),
                                           std::clamp(place.x, 0, grey.cols - 1));
    }
    // The median ignores a minority of odd samples, such as strokes of writing or an arm in front
    // of the board.
    std::ranges::nth_element(samples, samples.begin() + kSamples / 2);
    return samples[kSamples / 2];
}

/// The board begins right behind its edge. Behind a skirting or the edge of a desk comes a strip of wall
/// first.
bool boardBeginsAt(const cv::Mat& grey, const Segment& segment) {
    constexpr float kBehindFrame = 12;
    constexpr float kWithinBoard = 80;  // Beyond the outer fifth in which edges are sought.
    constexpr int kSameSurface = 20;
    // With 200 right behind the edge and 190 further in, the segment stays. With 230 and 200 there
    // is another surface between, and it is dropped.
    return std::abs(brightnessInside(grey, segment, kBehindFrame) -
                    brightnessInside(grey, segment, kWithinBoard)) <= kSameSurface;
}

/// The straight lines on which at least `votes` pixels lie.
std::vector<Segment> segmentsIn(const cv::Mat& lines, int votes) {
    constexpr int kMinLineDivisor = 8;
    constexpr int kLongestGap = 10;
    std::vector<cv::Vec4f> found;
    // Angles go in steps of half a degree. When the short side is 360, a segment needs at least 45
    // pixels, and gaps of up to 10 are bridged.
    cv::HoughLinesP(lines, found, 1, std::numbers::pi / 360, votes,
                    std::min(lines.cols, lines.rows) / kMinLineDivisor, kLongestGap);
    std::vector<Segment> segments;
    for (const cv::Vec4f& ends : found)
        segments.push_back({.from = {ends[0], ends[1]}, .to = {ends[2], ends[3]}});
    return segments;
}

/// While an edge is missing it asks for less and less: somebody may stand in front of most of it.
BoardEdges edgesIn(const cv::Mat& grey, int medianKernel, cv::Size size) {
    constexpr float kHoughVotes = 130;
    const cv::Mat lines = darkLinesOf(grey, medianKernel);
    const auto likelyEdges = [&](float votes) {
        std::vector<Segment> segments = segmentsIn(lines, static_cast<int>(votes));
        std::erase_if(segments, [&](const Segment& segment) { return !boardBeginsAt(grey, segment); });
        return segments;
    };
    // The 130 votes fall to 86, 65 and 52. The second round below starts again at 86, this time
    // without the test of brightness.
    constexpr std::array kLeniencies{1.5f, 2.0f, 2.5f};
    BoardEdges edges(likelyEdges(kHoughVotes), size);
    for (const float leniency : kLeniencies) {
        if (!edges.complete()) edges.fillMissing(likelyEdges(kHoughVotes / leniency));
    }
    // On a board that is full of writing, or lies in a strong shadow, no edge may look likely.
    for (const float leniency : kLeniencies) {
        if (!edges.complete()) edges.fillMissing(segmentsIn(lines, static_cast<int>(kHoughVotes / leniency)));
    }
    return edges;
}

// Mean width by mean height, for corners that go round from the top left by way of the top right.
// Edges of 400 and 380 over sides of 200 and 190 give 2.
float proportionsOf(std::span<const cv::Point2f> corners) {
    const auto edge = [&](int from, int to) {
        return static_cast<float>(cv::norm(corners[to] - corners[from]));
    };
    return (edge(0, 1) + edge(3, 2)) / (edge(0, 3) + edge(1, 2));
}

/// The largest rectangle of these proportions in the middle of an image.
cv::Rect middleOf(cv::Size image, float ratio) {
    const cv::Size2f size = image;
    const bool narrower = size.width > size.height * ratio;
    // For 1920x1080 and a ratio of 1.5 the width in use is 1620, which leaves 150 on either side.
    // Rounding down keeps at least one row or column at extreme ratios.
    const int margin =
        cvFloor((narrower ? size.width - size.height * ratio : size.height - size.width / ratio) / 2);
    return narrower ? cv::Rect(margin, 0, image.width - 2 * margin, image.height)
                    : cv::Rect(0, margin, image.width, image.height - 2 * margin);
}

// One pair of strips is empty, because middleOf leaves margins in one direction only.
void fillAround(cv::Mat& image, const cv::Rect& kept, const cv::Scalar& value) {
    image.rowRange(0, kept.y) = value;
    image.rowRange(kept.br().y, image.rows) = value;
    image.colRange(0, kept.x) = value;
    image.colRange(kept.br().x, image.cols) = value;
}

}  // namespace

// Corners are appended, not replaced. Without four edges nothing is added; a corner that can't be
// found is added as (-1, -1) and the answer is false, so the positions of the others hold.
bool BoardAlignment::Refine(const cv::Mat& image, const cv::Rect& box, std::vector<cv::Point2f>& corners,
                            bool expand) {
    // Moving the box back by one margin and growing it by two widens it on all sides: 800x400 at
    // (100, 100) becomes 840x420 at (80, 90). The image's borders then cut it.
    const cv::Rect crop =
        (expand ? box - cv::Point(kMargin) + kMargin * 2 : box) & cv::Rect({}, image.size());
    // An empty box would make the scale below a division by zero.
    if (box.empty() || crop.empty()) return false;
    // Measured on the box without its margin, so that expanding doesn't change the scale: a short
    // side of 400 gives 0.9.
    scale = kTargetShortSide / static_cast<float>(std::min(box.width, box.height));
    const auto scaled = [this](int length) { return static_cast<int>(static_cast<float>(length) * scale); };
    const cv::Size size(scaled(crop.width), scaled(crop.height));
    if (size.empty()) return false;
    // Odd by construction, as the median filter requires, and from 3 to 15: a long side of 756
    // gives 7.
    median_kernel = 3 + 2 * (std::min(std::max(size.width, size.height), 2000) / 300);

    cv::Mat picture;
    cv::resize(image(crop), picture, {}, scale, scale);
    const BoardEdges edges = edgesIn(brightnessOf(picture, median_kernel), median_kernel, size);
    if (!edges.complete()) return false;
    const FoundCorners found = edges.corners();

    const cv::Point2f origin = cv::Point(scaled(crop.x), scaled(crop.y));
    const auto inImage = [&](cv::Point2f corner) {
        // Back from the scaled crop to the image. With a scale of 0.9 and the crop at (80, 90),
        // the origin is (72, 81), and a corner at (9, 18) lands at about (90, 110).
        const cv::Point2f place = (corner + origin) / (scale + 1e-6f);
        return cv::Point2f(std::clamp(place.x, 0.0f, image.cols - 1.0f),
                           std::clamp(place.y, 0.0f, image.rows - 1.0f));
    };
    for (const std::optional<cv::Point2f>& corner : found)
        corners.push_back(corner ? inImage(*corner) : cv::Point2f(-1, -1));
    return std::ranges::all_of(found, [](const auto& corner) { return corner.has_value(); });
}

int BoardAlignment::WarpToSpecifySize(const cv::Mat& source, std::span<const cv::Point2f> corners,
                                      cv::Size size, cv::Mat& destination, double black) {
    if (source.empty() || corners.size() != 4 || size.width < 5 || size.height < 5) {
        VEXA_LOG_E("WhiteboardProcessor::WarpToSpecifySize input invalid.\n");
        return status::kInvalidInput;
    }
    const float ratio = proportionsOf(corners);
    if (!(ratio >= 0.01f && ratio <= 100)) {  // Four equal corners give no number at all.
        VEXA_LOG_E("WhiteboardProcessor::WarpToSpecifySize corner_points w/h ratio invalid.\n");
        return status::kImplausibleShape;
    }
    const cv::Rect place = middleOf(size, ratio);
    // A board that stays still costs one remap per frame. The size of the source is no reason to
    // compute again, since the maps hold only coordinates.
    if (place != origins_.place || !std::ranges::equal(corners, origins_.corners))
        origins_ = originsOf(corners, place);
    // Memory of the right size and type is reused with its old content, so the margins have to be
    // painted each time.
    destination.create(size, source.type());
    fillAround(destination, place, cv::Scalar::all(black));
    // The part of the destination already has the size and type of the result, so the pixels are
    // written in place. What lies outside the source becomes black.
    cv::remap(source, destination(place), origins_.pixels, origins_.fractions, cv::INTER_LINEAR,
              cv::BORDER_CONSTANT, cv::Scalar::all(black));
    return status::kOk;
}

BoardAlignment::Origins BoardAlignment::originsOf(std::span<const cv::Point2f> corners,
                                                  const cv::Rect& place) {
    Origins origins{.corners = {corners.begin(), corners.end()}, .place = place};
    // Uses the last pixel and not the width, so that the outermost pixels fall exactly on the
    // corners: 1620 columns end at 1619.
    const cv::Point2f last = cv::Point(place.width - 1, place.height - 1);
    const cv::Point2f squared[] = {{0, 0}, {last.x, 0}, last, {0, last.y}};
    cv::Mat places(place.size(), CV_32FC2);
    for (int y = 0; y < place.height; ++y) {
        for (int x = 0; x < place.width; ++x)
            places.at<cv::Point2f>(y, x) = cv::Point(x, y);
    }
    // Leads from the straight rectangle to the source, since remap asks for each target pixel
    // where it comes from. Exactly four corners are read, which the caller has checked.
    cv::perspectiveTransform(places, places, cv::getPerspectiveTransform(squared, corners.data()));
    // Splits each position into a whole pixel and an index for its fraction, the fixed-point form
    // that remap works with faster than with floats.
    cv::convertMaps(places, {}, origins.pixels, origins.fractions, CV_16SC2);
    return origins;
}

}  // namespace vexa::aimeeting
