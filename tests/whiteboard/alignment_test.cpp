/*
 * Checks how a board's corners are refined from a rough box around it, and how the board is then
 * straightened into a picture of a wanted size. Scenes for the search are drawn with known
 * corners, so results can be measured against the truth in pixels. Corners run clockwise from the
 * top left in both steps. BoardEdges, which picks four edges out of line segments, is also tested
 * alone on segments written by hand.
 */
#include <gmock/gmock.h>

#include "effects/whiteboard/board_alignment.h"
#include "effects/whiteboard/board_edges.h"
#include "support/drawn_board.h"

using namespace vexa::aimeeting;
using namespace testing;

namespace {

TEST(BoardAlignment, FindsTheCornersInABoxAroundTheBoard) {
    // Shares of the picture's width and height: {0.2, 0.2} stands for the point (384, 216) in 1920
    // by 1080.
    const DrawnBoard::Corners straight{{0.2f, 0.2f}, {0.7f, 0.2f}, {0.7f, 0.8f}, {0.2f, 0.8f}};
    for (const auto& shares : {DrawnBoard::kAskew, straight}) {
        cv::Mat picture = DrawnBoard::wall({1920, 1080});
        const auto truth = DrawnBoard::scaled(shares, picture.size());
        DrawnBoard().hang(picture, truth);
        const cv::Rect tight = cv::boundingRect(truth);
        for (const bool expand : {false, true}) {
            DrawnBoard::Corners corners;
            // Without expand the box gets a margin of 60 pixels left and right and 40 above and
            // below. With expand it touches the board, and Refine has to look beyond it by itself.
            const cv::Rect box = expand ? tight : tight - cv::Point(60, 40) + cv::Size(120, 80);
            ASSERT_TRUE(BoardAlignment().Refine(picture, box, corners, expand));
            EXPECT_LT(cv::norm(corners, truth, cv::NORM_INF), 14) << "within the frame around the board";
        }
    }
}

TEST(BoardAlignment, AShortPieceOfAnEdgeIsEnough) {
    cv::Mat picture = DrawnBoard::wall({1280, 720});
    const DrawnBoard::Corners truth{{100, 100}, {600, 100}, {600, 420}, {100, 420}};
    DrawnBoard().hang(picture, truth);
    // The disc hides the bottom right corner and most of the right edge, which stays visible from
    // y 100 to about 185. The corner has to come from extending that piece until it meets the
    // bottom edge.
    cv::circle(picture, {640, 330}, 150, cv::Scalar::all(60), cv::FILLED);
    DrawnBoard::Corners corners;
    ASSERT_TRUE(BoardAlignment().Refine(picture, {70, 80, 560, 360}, corners, false));
    EXPECT_LT(cv::norm(corners, truth, cv::NORM_INF), 14);
}

TEST(BoardAlignment, TheEdgeOfADeskBelowASheetIsNotTheSheets) {
    cv::Mat picture = DrawnBoard::wall({1280, 720});
    // The desk begins at y 480 and the search box ends at 60 + 425 = 485, so the desk's edge lies
    // inside the box, some 50 pixels below the sheet.
    picture.rowRange(480, 720) = cv::Scalar::all(90);
    const DrawnBoard::Corners truth{{200, 100}, {800, 105}, {790, 430}, {205, 425}};
    cv::fillConvexPoly(picture, std::vector<cv::Point>(truth.begin(), truth.end()), cv::Scalar::all(235));
    DrawnBoard::Corners corners;
    ASSERT_TRUE(BoardAlignment().Refine(picture, {125, 60, 750, 425}, corners, false));
    EXPECT_LT(cv::norm(corners, truth, cv::NORM_INF), 14);
}

TEST(BoardAlignment, AppendsNothingWithoutFourEdges) {
    cv::Mat picture = DrawnBoard::wall({1280, 720});
    DrawnBoard().hang(picture, {{100, 100}, {700, 100}, {700, 500}, {100, 500}});
    // The first box lies to the right of the board, the second ends at x 360 and so misses the
    // right edge at 700, and the third has no width.
    for (const cv::Rect box :
         {cv::Rect(800, 100, 300, 300), cv::Rect(60, 60, 300, 480), cv::Rect(9, 9, 0, 9)}) {
        DrawnBoard::Corners corners;
        EXPECT_FALSE(BoardAlignment().Refine(picture, box, corners, false));
        EXPECT_THAT(corners, IsEmpty());
    }
}

TEST(BoardEdges, LinesThatAreNoEdgesDontMoveTheCorners) {
    // Right, bottom and left edges without a top; none of the segments added below may pass for
    // the missing one.
    std::vector<Segment> segments{{{600, 20}, {600, 340}}, {{40, 340}, {600, 340}}, {{40, 340}, {40, 20}}};
    segments.push_back({{330, 5}, {430, 35}});    // It leaves through the middle of the top.
    segments.push_back({{40, 100}, {600, 100}});  // Too far inside.
    segments.push_back(segments.front());
    segments.push_back({{610, 20}, {570, 340}});  // Of another slope than most.
    BoardEdges edges(segments, {640, 360});
    EXPECT_FALSE(edges.complete());

    // Two candidates for the top. The short one, parallel to the bottom, has to win: the long one
    // would put the right corner at y 60 instead of 20.
    segments = {{{40, 30}, {600, 60}}, {{40, 20}, {100, 20}}};
    segments.push_back({{60, 340}, {60, 20}});  // The left edge is known already.
    edges.fillMissing(segments);
    ASSERT_TRUE(edges.complete());
    const FoundCorners corners = edges.corners();
    // The top right corner lies at x 600 although the chosen top segment ends at x 100, so edges
    // count as endless lines that are made to cross.
    const cv::Point2f wanted[] = {{40, 20}, {600, 20}, {600, 340}, {40, 340}};
    for (std::size_t k = 0; k < corners.size(); ++k)
        EXPECT_LT(cv::norm(corners[k].value() - wanted[k]), 0.01);
}

TEST(BoardAlignment, TheWarpKeepsTheProportionsBetweenBlackMargins) {
    const cv::Mat white(1080, 1920, CV_8UC3, cv::Scalar::all(255));
    // Size of the board and the place it must take in 1920 by 1080. A board of 800 by 400 fills
    // the width, gets 960 rows and leaves (1080 - 960) / 2 = 60 black ones above and below. A
    // square gets 1080 columns with 420 on either side.
    const std::pair<cv::Point2f, cv::Rect> boards[] = {{{800, 400}, {0, 60, 1920, 960}},
                                                       {{400, 400}, {420, 0, 1080, 1080}},
                                                       {{1600, 900}, {0, 0, 1920, 1080}}};
    // Starts white and is used again for the next board, so margins that the warp leaves unpainted
    // would show.
    cv::Mat warped = white.clone();
    for (const auto& [size, place] : boards) {
        const DrawnBoard::Corners corners{{9, 9}, {9 + size.x, 9}, {9 + size.x, 9 + size.y}, {9, 9 + size.y}};
        ASSERT_EQ(BoardAlignment().WarpToSpecifySize(white, corners, white.size(), warped), 0);
        cv::Mat blue;
        cv::extractChannel(warped, blue, 0);
        EXPECT_EQ(cv::boundingRect(blue), place);
        // The box alone would miss black holes inside the board; the count finds them.
        EXPECT_EQ(cv::countNonZero(blue), place.area());
    }
}

TEST(BoardAlignment, TheWarpRefusesWhatIsNoBoard) {
    const cv::Mat picture = DrawnBoard::wall({64, 64});
    const auto warp = [&](const DrawnBoard::Corners& corners, cv::Size size = {64, 64}) {
        cv::Mat warped;
        return BoardAlignment().WarpToSpecifySize(picture, corners, size, warped);
    };
    // 43 stands for an output of 4 by 4 or a number of corners other than four. 149 stands for
    // four corners that span no area or aren't finite.
    EXPECT_EQ(warp({{0, 0}, {9, 0}, {9, 9}, {0, 9}}, {4, 4}), 43);
    EXPECT_EQ(warp({{0, 0}, {9, 0}, {9, 9}}), 43);
    // A count followed by a point makes copies: five corners here, and four that coincide further
    // down.
    EXPECT_EQ(warp({5, {1, 1}}), 43);
    EXPECT_EQ(warp({{0, 0}, {9, 0}, {9, 0}, {0, 0}}), 149);
    EXPECT_EQ(warp({4, {1, 1}}), 149);
    EXPECT_EQ(warp({{0, 0}, {INFINITY, 0}, {9, 9}, {0, 9}}), 149);
    // At a width of 6 this board is 6 * 0.61 / 60 = 0.061 rows high, which must still succeed.
    EXPECT_EQ(warp({{0, 0}, {60, 0}, {60, 0.61f}, {0, 0.61f}}, {6, 6}), 0) << "a board of less than a row";
}

}  // namespace
