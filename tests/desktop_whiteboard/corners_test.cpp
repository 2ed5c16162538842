/*
 * Checks how whiteboard corners are stored and edited. RectanglesFile keeps boards as shares of
 * the picture, from 0 to 1, together with the selected index, and turns them when the picture is
 * mirrored. BoardShape holds four corners in units of its area and moves them within it. Both go
 * clockwise round a board.
 */
#include <QVariant>

#include <gmock/gmock.h>

#include "desktop/whiteboard/board_shape.h"
#include "desktop/whiteboard/rectangles_file.h"
#include "foundation/files.h"
#include "support/scratch_pc.h"

using namespace Webcam;
using namespace testing;

namespace {

BoardCorners boardAt(double left) {
    return {{left, 0.25}, {1, 0.25}, {1, 0.75}, {left, 0.75}};
}

class Rectangles : public Test {
protected:
    // Uses another reader than RectanglesFile, so the tests also cover the written format.
    int selected() const { return korva::vcam::ReadWhiteboardFile(path).content.select; }

    ScratchPc pc;
    std::filesystem::path path = pc.folder() / "rectangles.json";
    RectanglesFile file{QString::fromStdString(path), {.width = 1280, .height = 720}};
};

TEST_F(Rectangles, AnEditChangesAndSelectsOneBoardThatIsThere) {
    file.replaceAll({boardAt(0.1), boardAt(0.2), boardAt(0.3)});
    EXPECT_EQ(selected(), 0);
    EXPECT_THAT(file.read(3), IsEmpty());
    file.edit(2, boardAt(0.7));
    file.edit(3, boardAt(0.8));
    EXPECT_EQ(selected(), 2);
    // -1 stands for the first board, not for the selected one, which is 2 here.
    file.edit(-1, boardAt(0.5));
    EXPECT_EQ(selected(), 0);
    file.select(1);
    EXPECT_EQ(selected(), 1);
    EXPECT_THAT((QList{file.read(0), file.read(1), file.read(2)}),
                ElementsAre(boardAt(0.5), boardAt(0.2), boardAt(0.7)));
}

TEST_F(Rectangles, AMissingOrDamagedFileGivesNoBoardAndTakesTheUsersOwn) {
    file.select(1);
    EXPECT_FALSE(exists(path));
    for (const char* damaged : {"", "{\"rectangles\": [{\"points\": [", "[]",
                                R"({"select": 0, "rectangles": [{"points": [{"x": 0, "y": 0}]}]})"}) {
        // An empty entry writes nothing. Later rounds replace the good file that the round before
        // has left.
        if (*damaged) {
            ASSERT_TRUE(files::replace(path, damaged));
        }
        EXPECT_THAT(file.read(0), IsEmpty());
        file.edit(0, boardAt(0.5));
        EXPECT_EQ(file.read(0), boardAt(0.5));
    }
}

TEST_F(Rectangles, TheCornersFollowTheBoardThroughAPictureThatIsMirroredNow) {
    const BoardCorners found{{0.1, 0.2}, {0.4, 0.2}, {0.4, 0.5}, {0.1, 0.5}};
    // Turning maps x to 1 - x or y to 1 - y and reorders the corners: across, 0.4 becomes 0.6 and
    // the second corner comes first.
    const std::pair<korva::vcam::WhiteboardFile::Mirroring, BoardCorners> turns[] = {
        {{.across = true}, {{0.6, 0.2}, {0.9, 0.2}, {0.9, 0.5}, {0.6, 0.5}}},
        {{.vertically = true}, {{0.1, 0.5}, {0.4, 0.5}, {0.4, 0.8}, {0.1, 0.8}}}};
    const auto fileNow = [&](const auto& mirroring) {
        return RectanglesFile(QString::fromStdString(path),
                              {.width = 1280, .height = 720, .mirroring = mirroring});
    };
    for (const auto& [mirroring, corners] : turns) {
        file.replaceAll({found, boardAt(0.5)});
        EXPECT_EQ(fileNow(mirroring).read(0), corners);
        // An edit of board 1 through the mirrored view must not turn board 0 when the file is
        // written again.
        fileNow(mirroring).edit(1, boardAt(0.7));
        EXPECT_EQ(fileNow(mirroring).read(0), corners);
        EXPECT_EQ(file.read(0), found);
    }
    // This file says nothing of mirroring, so both views must give the left half; turned, it would
    // be the right half, 0.5 to 1.
    ASSERT_TRUE(files::replace(path, R"({"select": 0, "rectangles": [{"points":
        [{"x": 0, "y": 0}, {"x": 0.5, "y": 0}, {"x": 0.5, "y": 1}, {"x": 0, "y": 1}]}]})"));
    EXPECT_EQ(file.read(0), fileNow(turns[0].first).read(0))
        << "older programs mirrored the corners themselves";
}

TEST(BoardShape, IsValidOnlyConvexAndClockwise) {
    // After the valid shape come the same points in reverse, a crossed outline, a dent at (20, 20)
    // and four equal points.
    const std::pair<QList<QPointF>, bool> shapes[] = {{{{0, 0}, {90, 10}, {80, 70}, {5, 60}}, true},
                                                      {{{0, 0}, {5, 60}, {80, 70}, {90, 10}}, false},
                                                      {{{90, 0}, {0, 0}, {90, 90}, {0, 90}}, false},
                                                      {{{0, 0}, {90, 0}, {20, 20}, {0, 90}}, false},
                                                      {QList<QPointF>(4, QPointF(9, 9)), false}};
    for (const auto& [points, valid] : shapes) {
        BoardShape shape;
        shape.setPoints(points);
        EXPECT_EQ(shape.valid(), valid);
    }
}

TEST(BoardShape, StaysInItsArea) {
    BoardShape shape;
    shape.setProperty("area", QSizeF(200, 200));
    EXPECT_EQ(shape.edgeAt({152, 100}), 1);
    EXPECT_EQ(shape.edgeAt({150, 153}), -1);
    EXPECT_TRUE(shape.moveEdge(3, {-50, 0}));
    // The right edge is at 150, and 51 more would pass the border at 200, so it stays. A move of
    // the whole is refused altogether too, while a corner stops at the border.
    EXPECT_FALSE(shape.moveEdge(1, {51, 0}));
    EXPECT_FALSE(shape.moveWhole({-1, 9}));
    shape.moveCorner(2, {999, 999});
    EXPECT_THAT(shape.points(),
                ElementsAre(QPointF(0, 50), QPointF(150, 50), QPointF(200, 200), QPointF(0, 150)));
}

}  // namespace
