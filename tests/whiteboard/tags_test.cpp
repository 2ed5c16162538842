/*
 * Tests how a board is found by the tags in its corners, first on whole pictures and then step by
 * step. Drawn boards go through Search, which runs WBoardDetector and keeps its results for
 * comparison with the drawn corners. Choosing a tag for each corner, estimating the proportions
 * and merging detections are tested on tags made by hand. In the results for a picture, (-1, -1)
 * marks a corner without a tag.
 */
#include <gmock/gmock.h>

#include "effects/whiteboard/corner_tags.h"
#include "effects/whiteboard/wboard_detector.h"
#include "support/drawn_board.h"

using namespace vexa;
using namespace testing;

namespace {

struct Search {
    explicit Search(const cv::Mat& picture) {
        cv::Mat grey;
        cv::cvtColor(picture, grey, cv::COLOR_BGR2GRAY);
        whole = detector.Detect(grey, corners, aspectRatio);
        // Detect must hand out four corners even when it finds none, since at throws on a shorter
        // list.
        std::swap(corners.at(1), corners.at(3));  // Clockwise, as the board is drawn.
    }

    WBoardDetector detector;
    DrawnBoard::Corners corners;
    float aspectRatio = 0;
    bool whole = false;
};

/// A square tag of side 20 that points at `corner`, along a diagonal of these signs.
TagDetection tagAt(cv::Point2d corner, cv::Point2d direction) {
    // Half the diagonal, so the centre is corner - half. For corner (100, 100) and direction (-1,
    // -1) the points are (120, 120), (120, 100), (100, 100) and (100, 120); p[2] is the corner
    // itself.
    const cv::Point2d half = direction * 10;
    const cv::Point2d across(-half.y, half.x);
    return {.p = {corner - 2 * half, corner - half + across, corner, corner - half - across}};
}

TEST(BoardTags, GiveTheCornersAndProportionsOfABoardSeenFromTheSide) {
    for (const cv::Size size : {cv::Size(1280, 720), cv::Size(1920, 1080)}) {
        cv::Mat picture = DrawnBoard::wall(size);
        const auto truth =
            DrawnBoard().withTags().hang(picture, DrawnBoard::scaled(DrawnBoard::kAskew, size));
        const Search search(picture);
        ASSERT_TRUE(search.whole);
        EXPECT_LT(cv::norm(search.corners, truth, cv::NORM_INF), 1.2);
        // The proportions of the flat board, about 1.56, have to come out although the picture
        // shows it askew.
        EXPECT_NEAR(search.aspectRatio, 1120.0 / 720, 0.04);
        EXPECT_THAT(search.detector.tag_levels(), ElementsAre(20, 235, 20, 235, 20, 235, 20, 235));
    }
}

TEST(BoardTags, AMissingTagLeavesItsCornerOpen) {
    cv::Mat picture = DrawnBoard::wall({1280, 720});
    EXPECT_THAT(Search(picture).corners, Each(cv::Point2f(-1, -1)));
    EXPECT_FALSE(Search(picture(cv::Rect(0, 0, 3, 3))).whole);

    // Tag 2 is left out. Its place in truth becomes the mark for a missing corner, so one
    // comparison covers the three corners found and the gap.
    auto truth = DrawnBoard().withTags({0, 1, 3}).hang(
        picture, DrawnBoard::scaled(DrawnBoard::kAskew, picture.size()));
    truth[2] = {-1, -1};
    const Search search(picture);
    EXPECT_FALSE(search.whole);
    EXPECT_LT(cv::norm(search.corners, truth, cv::NORM_INF), 1.2);
    EXPECT_EQ(search.aspectRatio, 0);
}

TEST(BoardTags, TheSecondPassFindsATagBesideGlare) {
    cv::Mat picture = DrawnBoard::wall({1280, 720});
    const auto truth =
        DrawnBoard().withTags().hang(picture, {{300, 150}, {900, 150}, {900, 550}, {300, 550}});
    picture *= 0.4;
    // Sparkles so close and so bright that the white around the tag counts as black.
    for (int along = -3; along < 44; along += 7) {
        // Along takes the values -3, 4, 11 up to 39, and each puts a bright pixel on all four
        // sides of a square around the first tag.
        for (const cv::Point place : {cv::Point(along, -3), {along, 43}, {-3, along}, {43, along}})
            picture.at<cv::Vec3b>(cv::Point(truth[0]) + place) = cv::Vec3b::all(255);
    }
    cv::Mat grey;
    cv::cvtColor(picture, grey, cv::COLOR_BGR2GRAY);
    // Shows that a single pass at full size misses a corner here; otherwise the success below
    // would prove nothing about a second one.
    ASSERT_FALSE(FindFourCorners(TagDetector().detect(grey, {.decimation = 1}), grey.size()).allFour());
    const Search search(picture);
    EXPECT_TRUE(search.whole);
    EXPECT_LT(cv::norm(search.corners, truth, cv::NORM_INF), 1.2);
}

TEST(BoardTags, OfSeveralForACornerTheAlignedOneWinsOrElseTheOutermost) {
    // The first two compete for the top left. (100, 100) forms an exact rectangle with the other
    // three, so it wins although (40, 60) lies further out.
    std::vector tags{tagAt({40, 60}, {-1, -1}), tagAt({100, 100}, {-1, -1}), tagAt({100, 400}, {-1, 1}),
                     tagAt({500, 400}, {1, 1}), tagAt({500, 100}, {1, -1})};
    CornerTags found = FindFourCorners(tags, {640, 480});
    EXPECT_EQ(found.tags[0].value().p[2], cv::Point2d(100, 100));
    EXPECT_NEAR(found.angleError, 0, 1e-3);

    // Without a fourth corner there is no rectangle to compare with, and the outermost tag is
    // taken.
    tags.back().p[0].x -= 60;  // No square looks like that.
    found = FindFourCorners(tags, {640, 480});
    EXPECT_FALSE(found.tags[3]);
    EXPECT_EQ(found.tags[0].value().p[2], cv::Point2d(40, 60));

    const TagDetection same = tagAt({9, 9}, {1, 1});
    EXPECT_EQ(EstimateAspectRatio({same, same, same, same}), -1);
}

TEST(BoardTags, MergingKeepsTheSquarerOfTwoThatOverlap) {
    const TagDetection square = tagAt({100, 100}, {1, 1});
    // A rhombus with sides of 20 and angles of 60 and 120 degrees: four angles, each 30 off a
    // right one, add up to 120.
    const TagDetection slanted{.p = {{{80, 80}, {90, 97.32}, {110, 97.32}, {100, 80}}}};
    EXPECT_NEAR(QuadRectangularityError(slanted), 120, 0.01);
    std::vector tags{slanted, tagAt({300, 300}, {1, 1})};
    // The square replaces the slanted tag it overlaps, its second copy adds nothing, and the
    // distant tag stays, which leaves two.
    MergeDetections(tags, {square, slanted, square});
    ASSERT_EQ(tags.size(), 2);
    EXPECT_THAT(tags, Contains(Field(&TagDetection::p, square.p)));
}

}  // namespace
