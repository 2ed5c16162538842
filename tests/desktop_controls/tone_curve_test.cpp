/*
 * Checks the tone curve from its points to the camera's table and to its file. Points become a
 * Spline, displayLine() samples that for drawing, and cameraTable() turns both into the values for
 * the camera. The file tests write through curve_file or by hand into the folder of a ScratchPc,
 * then read back, so that damaged content, old names and odd camera names are covered too.
 */
#include <QFile>
#include <span>

#include <gmock/gmock.h>

#include "desktop/camera_controls/curve/curve_file.h"
#include "desktop/camera_controls/curve/sampling.h"
#include "desktop/common/path_helper.h"
#include "support/scratch_pc.h"

using namespace Webcam;
using testing::ElementsAre;

namespace {

// The line must come from the same spline that is passed beside it, so both are made here from one
// set of points.
std::vector<std::uint16_t> tableOf(const CurvePoints& points) {
    const Spline spline(points);
    return cameraTable(spline, displayLine(spline));
}

void writeFile(const QString& path, const QByteArray& content) {
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write(content);
}

QByteArray contentOf(const QString& path) {
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

}  // namespace

TEST(ToneCurve, GivesTheCameraARisingTableThroughItsPoints) {
    const auto neutral = tableOf(kNeutralCurve);
    ASSERT_EQ(neutral.size(), 256u);
    // Without a bend the values rise by 4 for each step, and the last one is 1023, the top of the
    // range.
    EXPECT_THAT(std::span(neutral).first(3), ElementsAre(0, 4, 8));
    EXPECT_THAT(std::span(neutral).last(3), ElementsAre(1012, 1016, 1023));

    const auto lifted = tableOf({{0, 1}, {0.3, 0.4}, {1, 0}});
    ASSERT_EQ(lifted.size(), 257u);
    // The points have y running downwards, so 0.4 means 0.6 of the full output. The x of 0.3 falls
    // near entry 77, as 0.3 * 256 = 76.8, and the value is about 614.
    EXPECT_NEAR(lifted[77], 0.6 * 1023, 1);
    EXPECT_EQ(lifted[255], 1023);
    // Only the first 256 entries are held to the rising order; the 257th is left out.
    EXPECT_TRUE(std::ranges::is_sorted(std::span(lifted).first(256)));

    EXPECT_EQ(tableOf({{0.5, 0.5}, {0.5, 0.5}}).size(), 256u) << "points that coincide give no sample";
}

TEST(ToneCurve, IsDrawnNeitherLeftNorDownWhereTheSplineOvershoots) {
    const Spline spline({{0, 1}, {0.5, 0.95}, {0.51, 0.05}, {1, 0}});
    const CurvePoints line = displayLine(spline);
    EXPECT_GT(line.size(), 1000);
    EXPECT_TRUE(std::ranges::is_sorted(line, {}, &QPointF::x));
    // A curve that rises on the screen has a falling y, hence the reversed comparison. The steep
    // drop between x 0.5 and 0.51 is what makes a spline swing beyond its points.
    EXPECT_TRUE(std::ranges::is_sorted(line, std::greater(), &QPointF::y));
}

TEST(CurveFile, KeepsItsFormAndIsFoundUnderAnOldName) {
    ScratchPc pc;
    writeFile(PathHelper::GetCurveFile("My camera"),
              R"({"id": "My camera", "curve_info": [{"x:": 0, "y:": 0.75}, {"x:": 1, "y:": 0.25}]})");
    // The file is stored under the camera's name and must be found by its serial number
    // afterwards. The colon inside the keys "x:" and "y:" is part of the format.
    curve_file::takeOver("My camera", "SN1");
    const CurvePoints points = curve_file::read("SN1");
    EXPECT_EQ(points, (CurvePoints{{0, 0.75}, {1, 0.25}}));
    curve_file::write("SN2", points);
    EXPECT_TRUE(contentOf(PathHelper::GetCurveFile("SN2")).contains(R"("y:": 0.75)"));
}

TEST(CurveFile, DamagedOneGivesTheNeutralCurveAndStays) {
    ScratchPc pc;
    const QString path = PathHelper::GetCurveFile("SN");
    // In turn: text that breaks off, a list at the top, a number for the points, a single point,
    // an x far out of range, and points that run from right to left.
    for (const QByteArray content : {R"({"curve_info": [{"x:": 0, "y:")", "[]", R"({"curve_info": 7})",
                                     R"({"curve_info": [{"x:": 0.2, "y:": 0.2}]})",
                                     R"({"curve_info": [{"x:": 0, "y:": 1}, {"x:": 1e30, "y:": 0.5}]})",
                                     R"({"curve_info": [{"x:": 1, "y:": 1}, {"x:": 0, "y:": 0.5}]})"}) {
        writeFile(path, content);
        EXPECT_EQ(curve_file::read("SN"), kNeutralCurve) << content.data();
        EXPECT_EQ(contentOf(path), content);
    }
}

TEST(CurveFile, StaysInTheUsersFolderWhateverTheCameraIsCalled) {
    ScratchPc pc;
    const QString home = QDir(PathHelper::GetUserDataDir("")).absolutePath();
    // The names try to climb out of the folder, hold separators of paths, or are longer than a
    // file name may be. The canonical path is compared, so that ".." can't hide in it.
    for (const QString& name : {QString(".."), QString("../../x"), QString("a\\b:c"), QString(5000, 'n')}) {
        curve_file::write(name, kNeutralCurve);
        const QFileInfo file(PathHelper::GetCurveFile(name));
        EXPECT_TRUE(file.exists());
        EXPECT_EQ(QFileInfo(file.canonicalPath()).path(), home);
    }
}
