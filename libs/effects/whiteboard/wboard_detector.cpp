/*
 * Finds a whiteboard's corners and proportions from its tags in up to two passes. The first
 * searches the image as it is; the white cells of its valid tags then tell how bright the board
 * is. If a corner is missing or the tags line up poorly, a second pass searches with brighter
 * pixels capped at that level, and the detections of both are merged before the corners are chosen
 * again. The brightness levels of the tags are refreshed from the final detections, whether or not
 * the board is accepted.
 */
#include "effects/whiteboard/wboard_detector.h"

#include <algorithm>
#include <cmath>
#include <string_view>

#include <opencv2/core/mat.hpp>

#include "effects/whiteboard/corner_tags.h"
#include "vision/common/log.h"

namespace vexa {
namespace {

// In degrees.
constexpr float kSecondPassAngle = 5;
// Four tags whose largest error reaches this still yield corners and a ratio, but Detect returns
// false.
constexpr float kMaxAngleError = 25;

/// Images that are larger than this in both directions are searched at half their size.
constexpr int kFullSearchSide = 720;

// Five cells of the black square and one of white margin on either side.
constexpr int kCells = 7;
// clang-format off
constexpr std::string_view kTagPattern[kCells] = {".......",
                                                  ".#####.",
                                                  ".#...#.",
                                                  ".###.#.",
                                                  ".###.#.",
                                                  ".#####.",
                                                  "......."};
// clang-format on

/// Between the four nearest pixels, whose middles lie at halves; nothing at the image's edge.
std::optional<float> brightnessAt(const cv::Mat& image, cv::Point2d place) {
    // Afterwards whole numbers are the middles of pixels: (3.5, 2.5) becomes (3, 2) and gives
    // exactly the pixel in column 3 of row 2.
    place -= cv::Point2d(0.5, 0.5);
    // The limits keep floor and ceil inside the image. The negation also turns away NaN, which a
    // projection can produce.
    if (!(place.x >= 0 && place.y >= 0 && place.x <= image.cols - 1 && place.y <= image.rows - 1))
        return std::nullopt;
    const auto along = [&](double y) {
        const std::uint8_t* const row = image.ptr(static_cast<int>(y));
        return std::lerp(row[cvFloor(place.x)], row[cvCeil(place.x)], place.x - std::floor(place.x));
    };
    return std::lerp(along(std::floor(place.y)), along(std::ceil(place.y)), place.y - std::floor(place.y));
}

/// The brightness in the middle of the white and of the black cells of tags, in ascending order.
struct Samples {
    // Both lists are in order only after add, and the percentiles taken from them depend on it.
    std::vector<float> white;
    std::vector<float> black;

    void add(const cv::Mat& image, const TagDetection& tag) {
        for (int row = 0; row < kCells; ++row) {
            for (int column = 0; column < kCells; ++column) {
                // The black square reaches from -1 to 1 over five cells, so a cell measures 0.4.
                // Column 0 has its middle at -1.2, in the margin, and column 1 at -0.8, in the
                // black border. The division by the third coordinate below completes the
                // projection.
                const cv::Vec3d place = tag.H * cv::Vec3d(0.4 * column - 1.2, 0.4 * row - 1.2, 1);
                if (const auto value = brightnessAt(image, {place[0] / place[2], place[1] / place[2]}))
                    (kTagPattern[row][column] == '#' ? black : white).push_back(*value);
            }
        }
        std::ranges::sort(white);
        std::ranges::sort(black);
    }
};

/// How bright the board is where no light is mirrored in it; -1 without a valid tag.
float EstimateBoardColor(const cv::Mat& image, const std::vector<TagDetection>& detections) {
    Samples samples;
    for (const TagDetection& tag : detections) {
        if (IsValidTag(tag)) samples.add(image, tag);
    }
    // The lower quartile, since glare only adds brightness and so gathers at the upper end. One
    // tag wholly in the image gives 29 white samples, of which this is number 7, counted from 0.
    return samples.white.empty() ? -1 : samples.white[samples.white.size() / 4];
}

void logPass(const char* which, const CornerTags& found) {
    // An error of 0 beside has4points = 0 means that it wasn't measured, not that the fit is
    // perfect.
    VEXA_LOG_I("%s detect: has4points = %d, angle error = %f degree.\n", which, found.allFour().has_value(),
               found.angleError);
}

}  // namespace

bool WBoardDetector::Detect(const cv::Mat& image, std::vector<cv::Point2f>& corners, float& aspectRatio) {
    // Both sides have to exceed the limit: 1280 x 720 is still searched at full size.
    const float decimation = std::min(image.cols, image.rows) > kFullSearchSide ? 2 : 1;
    std::vector<TagDetection> detections = tagDetector_.detect(image, {.decimation = decimation});
    CornerTags found = FindFourCorners(detections, image.size());
    logPass("First", found);

    const float colour = EstimateBoardColor(image, detections);
    VEXA_LOG_I("white_board_color = %d.", static_cast<int>(colour));
    // A colour of -1 means that no white cell could be sampled, so there is no level to cap at.
    if ((!found.allFour() || found.angleError > kSecondPassAngle) && colour > 0) {
        const TagDetector::Options withoutGlare{.decimation = decimation,
                                                .boardColour = static_cast<std::uint8_t>(colour)};
        // Merging keeps tags that only one of the passes has found, so the corners can come from
        // both.
        MergeDetections(detections, tagDetector_.detect(image, withoutGlare));
        found = FindFourCorners(detections, image.size());
        logPass("Second", found);
    }
    UpdateTagLevels(image, detections);

    corners.resize(found.tags.size(), {-1, -1});
    for (std::size_t k = 0; k < corners.size(); ++k) {
        if (found.tags[k]) corners[k] = found.tags[k]->p[2];
    }
    const auto tags = found.allFour();
    // Without all four tags the caller's ratio stays as it was. It can also become -1, which has
    // no influence on the result below.
    if (tags) aspectRatio = EstimateAspectRatio(*tags);
    return tags && found.angleError < kMaxAngleError;
}

void WBoardDetector::UpdateTagLevels(const cv::Mat& image, const std::vector<TagDetection>& detections) {
    const auto level = [](const std::vector<float>& samples, std::size_t index, float otherwise) {
        return static_cast<std::uint8_t>(samples.empty() ? otherwise
                                                         : samples[std::min(index, samples.size() - 1)]);
    };
    // Two entries for each valid tag, black before white. Invalid tags leave no gap, so positions
    // here don't match those in `detections`.
    tagLevels_.clear();
    for (const TagDetection& tag : detections) {
        if (!IsValidTag(tag)) continue;
        Samples samples;
        samples.add(image, tag);
        tagLevels_.push_back(level(samples.black, samples.black.size() / 2, 0));
        // A whole tag has 20 black and 29 white samples, which gives the indices 10 and 15. With a
        // single white sample the index would be 1, and `level` brings it back to 0. Without
        // samples the levels are 0 and 255.
        tagLevels_.push_back(level(samples.white, (samples.white.size() + 1) / 2, 255));
    }
}

}  // namespace vexa
