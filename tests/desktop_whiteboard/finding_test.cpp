/*
 * Checks where WhiteboardDetectors finds boards in drawn pictures and how WhiteboardScan paces and
 * stops its thread. Boards come from two sources, the boxes of a network and the tags on a board;
 * foundWith puts FixedBoxes in the place of the network, so that a test chooses the boxes.
 * Deviations are measured as shares of the picture, whatever its size.
 */
#include <QTest>
#include <future>

#include <gmock/gmock.h>

#include "desktop/whiteboard/whiteboard_detectors.h"
#include "desktop/whiteboard/whiteboard_scan.h"
#include "platform/system/clock.h"
#include "support/drawn_board.h"
#include "support/patience.h"
#include "support/scratch_pc.h"
#include "vision/detection/detector.h"

using namespace Webcam;
using namespace testing;
using namespace std::chrono_literals;

namespace {

/// A network that always sees the same boxes.
struct FixedBoxes : vexa::Detector {
    explicit FixedBoxes(std::vector<cv::Rect2d> boxes) : boxes(std::move(boxes)) {}
    int GetStatus() const override { return 0; }
    int Detect(const cv::Mat&, std::vector<vexa::ObjectDetection>& results, bool) override {
        for (const cv::Rect2d& box : boxes)
            results.push_back({.box = box});
        return 0;
    }
    std::vector<cv::Rect2d> boxes;
};

QList<BoardCorners> foundWith(std::vector<cv::Rect2d> boxes, const cv::Mat& picture) {
    return WhiteboardDetectors(std::make_unique<FixedBoxes>(std::move(boxes))).DetectorWhiteBoard(picture);
}

/// As a share of the picture.
double largestMiss(const BoardCorners& found, const DrawnBoard::Corners& truth, cv::Size picture) {
    double miss = 0;
    // Corner k is compared with corner k, so a wrong order counts as a miss too. A corner 8 pixels
    // off in a width of 1280 gives 0.00625. Truth that is already in shares goes with a picture of
    // 1 by 1.
    for (int k = 0; k < 4; ++k)
        miss = std::max({miss, std::abs(found.at(k).x() - truth[k].x / picture.width),
                         std::abs(found.at(k).y() - truth[k].y / picture.height)});
    return miss;
}

TEST(WhiteboardDetectors, TheNetworkFindsBoardsThatItHasNeverSeenAndNoneOnABareWall) {
    const ScratchPc pc;
    WhiteboardDetectors detectors;
    const struct {
        cv::Size size;
        std::vector<DrawnBoard::Corners> boards;
    } scenes[] = {{{1920, 1080}, {}},
                  {{1920, 1080}, {DrawnBoard::kAskew}},
                  {{720, 1280}, {{{0.1f, 0.3f}, {0.9f, 0.32f}, {0.9f, 0.6f}, {0.1f, 0.62f}}}},
                  {{1280, 720},
                   {{{0.05f, 0.2f}, {0.45f, 0.22f}, {0.45f, 0.68f}, {0.05f, 0.7f}},
                    {{0.6f, 0.3f}, {0.92f, 0.3f}, {0.92f, 0.7f}, {0.6f, 0.7f}}}}};
    for (const auto& [size, boards] : scenes) {
        cv::Mat picture = DrawnBoard::wall(size);
        for (const auto& shares : boards)
            DrawnBoard().hang(picture, DrawnBoard::scaled(shares, size));
        QList<BoardCorners> found = detectors.DetectorWhiteBoard(picture);
        ASSERT_EQ(found.size(), boards.size()) << size;
        // The scenes list their boards from left to right; the order of finding need not be the
        // same.
        std::ranges::sort(found, {}, [](const BoardCorners& corners) { return corners[0].x(); });
        for (int i = 0; i < found.size(); ++i)
            EXPECT_LT(largestMiss(found[i], boards[i], {1, 1}), 0.012) << size;
    }
}

TEST(WhiteboardDetectors, TagsCountAlsoIn4KAndWithOneCovered) {
    const DrawnBoard::Corners sheared{{0.2f, 0.2f}, {0.7f, 0.23f}, {0.72f, 0.83f}, {0.22f, 0.8f}};
    cv::Mat picture = DrawnBoard::wall({3840, 2160});
    const auto corners = DrawnBoard::scaled(sheared, picture.size());
    for (const DrawnBoard& board : {DrawnBoard().withTags(), DrawnBoard().withTags({0, 2, 3})}) {
        const auto truth = board.hang(picture, corners);
        const auto found = foundWith({}, picture);
        ASSERT_EQ(found.size(), 1);
        EXPECT_LT(largestMiss(found[0], truth, picture.size()), 0.002);
    }
    // Three tags were enough to find all four corners; with two, and no box from the network, no
    // board is reported.
    DrawnBoard().withTags({0, 2}).hang(picture, corners);
    EXPECT_THAT(foundWith({}, picture), IsEmpty());
}

TEST(WhiteboardDetectors, ATaggedBoardComesLastUnlessTheNetworkHasIt) {
    cv::Mat picture = DrawnBoard::wall({1280, 720});
    const DrawnBoard::Corners plain{{20, 100}, {500, 100}, {500, 420}, {20, 420}};
    const DrawnBoard::Corners tagged{{600, 100}, {1200, 100}, {1200, 500}, {600, 500}};
    DrawnBoard().hang(picture, plain);
    const auto tags = DrawnBoard().withTags().hang(picture, tagged);
    const cv::Rect2d aroundPlain(-20, 70, 550, 380), aroundTagged(570, 70, 660, 460),
        nothing(0, 550, 150, 150);

    // One box lies on bare wall and one outside the picture, which is 1280 wide; neither gives a
    // board. The tagged board has no box here, is found by its tags and follows the network's
    // board.
    auto found = foundWith({nothing, aroundPlain, {2000, 0, 9, 9}}, picture);
    ASSERT_EQ(found.size(), 2);
    EXPECT_LT(largestMiss(found[0], plain, picture.size()), 0.01);
    EXPECT_LT(largestMiss(found[1], tags, picture.size()), 0.002);

    // Now the box and the tags point to the same board: it is reported once, with the corners of
    // the board as the network's box leads to them, hence the wider tolerance.
    found = foundWith({aroundTagged}, picture);
    ASSERT_EQ(found.size(), 1);
    EXPECT_LT(largestMiss(found[0], tagged, picture.size()), 0.01);
}

TEST(WhiteboardScan, WaitsForTheCameraAndPausesBetweenItsTries) {
    const ScratchPc pc;
    const platform::clock::Faster faster(20);
    std::atomic<int> polls = 0, tries = 0;
    std::atomic<platform::clock::Duration> settled{}, firstTry{};
    // Declared after the counters and times that its callbacks use, so it is destroyed before
    // them.
    WhiteboardScan scan;
    scan.StartScanThread({.cameraSettles =
                              [&] {
                                  settled = platform::clock::now();
                                  // True for three polls, false at the fourth; settled then holds
                                  // the time of that poll.
                                  return ++polls < 4;
                              },
                          .frame =
                              [&] {
                                  if (tries == 0) firstTry = platform::clock::now();
                                  ++tries;
                                  return QVideoFrame();
                              }});
    ASSERT_TRUE(eventually([&] { return tries > 5; }));
    EXPECT_GE(firstTry.load() - settled.load(), 3500ms);
    // Allows one try for each 100 ms since the first, with two to spare: after 500 ms at most 7.
    EXPECT_LE(tries.load(), (platform::clock::now() - firstTry.load()) / 100ms + 2) << "it spins";
}

TEST(WhiteboardScan, StoppingAndRestartingDontWaitForABusyThread) {
    std::promise<void> busy, release;
    WhiteboardScan scan;
    scan.StartScanThread({.cameraSettles = [&] {
        busy.set_value();
        release.get_future().wait();
        return false;
    }});
    // Makes sure that the thread is inside its callback before it is stopped.
    busy.get_future().wait();
    scan.StopScanThread();
    // If stopping or starting waited for the old thread, release would not be set and the test
    // would hang; reaching the end is the proof. The new scan stays in cameraSettles, so it needs
    // no frame callback.
    scan.StartScanThread({.turningBack = true, .cameraSettles = [] { return true; }});
    release.set_value();
}

}  // namespace
