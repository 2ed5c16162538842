/*
 * Takes panoramas in the running program and checks the gimbal's way, the stored files and how
 * areas are placed on the finished strip. A sweep turns the camera from one end of its range to
 * the other and then back to where it looked before. The helpers read the moves out of the
 * camera's recorded writes, collect the stored files, and compare a place on the strip with the
 * live picture. The remaining tests break off a sweep, cover the lens or damage the stored files.
 */
#include <QDirIterator>
#include <QImage>
#include <QSignalSpy>
#include <QtEndian>

#include <opencv2/imgproc.hpp>

#include "areas_program.h"
#include "desktop/areas/sweep/sweep_path.h"
#include "desktop/common/path_helper.h"
#include "platform/system/clock.h"
#include "support/patience.h"

using namespace Webcam;

namespace {

using Surface = TrackForbiddenAreaSurface;

const QString kFailureNotice = "The panorama failed. Check that the camera sees the room.";

/// The positions that the camera was sent, oldest first.
std::vector<GimbalAngles> movesOf(const AreasProgram& app, std::size_t camera = 0) {
    std::vector<GimbalAngles> moves;
    for (const QString& write : app.writes("A2", camera)) {
        // The last word of a recorded write is its payload in hex. Yaw is the little-endian 32-bit
        // number at byte 38 and pitch the one at byte 42, so c8 00 00 00 at byte 38 is a yaw of
        // 200.
        const QByteArray bytes = QByteArray::fromHex(write.section(' ', -1).toLatin1());
        moves.push_back(
            {qFromLittleEndian<qint32>(bytes.data() + 38), qFromLittleEndian<qint32>(bytes.data() + 42)});
    }
    return moves;
}

QMap<QString, QByteArray> storedFiles() {
    QMap<QString, QByteArray> files;
    for (QDirIterator all(PathHelper::GetUserDataDir({}), {"*_pano*"}, QDir::Files); all.hasNext();) {
        QFile file(all.next());
        // Files that can't be opened are left out. Names and contents are both kept, so comparing
        // two of these maps shows added, missing and changed files alike.
        if (file.open(QFile::ReadOnly)) files[all.fileName()] = file.readAll();
    }
    return files;
}

/// Takes a panorama as the user would, at a third of the time. False when none comes.
bool sweeps(AreasProgram& app) {
    app.set("clock=10");
    const platform::clock::Faster faster(3);
    app.click("Click to take a panorama");
    EXPECT_TRUE(app.shows("Taking the panorama…"));
    return eventually([&] { return app.areas().panoImageState() == Surface::Success; });
}

/// Draws an area, and says how alike it looks in the live picture and at its place on the panorama: 1 is the
/// same, and 0 unrelated.
double likenessOfPlace(AreasProgram& app, GimbalAngles angles, QRect rect) {
    app.turnTo(angles);
    app.areas().clearAllForbiddenArea();
    app.areas().addForiddenAreaIgnoreFailed(rect);
    EXPECT_TRUE(eventually([&] { return app.areas().trackForboddenCurCount() == 1; }));
    // The model gives the area's place in the coordinates of a strip of 530 by 62, so the stored
    // picture is scaled to that size before the place is cut out. The live picture is scaled to
    // the preview size for the same reason, as rect is measured there.
    const QRect place =
        app.areas().trackFirboiddenSingleton()->index(0, 0).data(TrackFirboiddenAreaModel::PanoRect).toRect();
    const QImage strip = QImage(app.areas().panoImageUrl().toLocalFile())
                             .scaled(530, 62, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    const auto thumbnail = [](const QImage& part) {
        const QImage small = part.scaled(12, 12, Qt::IgnoreAspectRatio, Qt::SmoothTransformation)
                                 .convertToFormat(QImage::Format_RGB888);
        // A row of 12 RGB pixels takes 36 bytes, a multiple of 4, so QImage adds no padding and
        // the matrix can read the rows as they lie. The clone is needed because small and its
        // pixels are gone after the return.
        return cv::Mat(12, 12, CV_8UC3, const_cast<uchar*>(small.bits())).clone();
    };
    float likeness = 0;
    // The result of the wait is dropped on purpose: the caller gets the last likeness measured and
    // compares it with its own limit, so a failure shows the actual number.
    std::ignore = eventually([&] {  // The gimbal needs a moment.
        const QImage live =
            app.areas().videoSurface()->videoFrame().toImage().scaled(app.areas().previewSize());
        cv::Mat match;
        // Both thumbnails have the same size, so the match is a single value. This method
        // subtracts the mean and normalises, so a plain difference in brightness or contrast
        // hardly counts.
        cv::matchTemplate(thumbnail(live.copy(rect)), thumbnail(strip.copy(place)), match,
                          cv::TM_CCOEFF_NORMED);
        likeness = match.at<float>(0);
        return likeness > 0.8;
    });
    return likeness;
}

TEST(Sweep, MakesAPanoramaOnWhichAreasLieWhereTheyAreInTheRoom) {
    AreasProgram app;
    app.camera().setMirrorChecked(true);
    app.turnTo({200, 40});
    app.choose("Pause areas");
    ASSERT_TRUE(sweeps(app));
    // The first entry is the move made by turnTo above. The sweep then goes from -1370 to 1370 in
    // steps of 460; a full last step from 930 would reach 1390, so it ends at 1370 instead. The
    // last entry returns to the starting view, and the pitch stays 40 throughout.
    const std::vector<GimbalAngles> way{{200, 40}, {-1370, 40}, {-910, 40}, {-450, 40}, {10, 40},
                                        {470, 40}, {930, 40},   {1370, 40}, {200, 40}};
    EXPECT_EQ(movesOf(app), way);
    EXPECT_EQ(QImage(app.areas().panoImageUrl().toLocalFile()).size(), QSize(530, 62));
    EXPECT_GT(likenessOfPlace(app, {450, 40}, {60, 50, 260, 200}), 0.8);

    app.drag("panoramaWindow", {-500, 0});
    EXPECT_TRUE(app.turnsTo({1370, 40})) << "the panorama is mirrored like the picture";

    const auto files = storedFiles();
    app.areas().startPanoImageGenerate();
    // The gimbal must have reached the first position of the sweep before its moves start to fail.
    // The failure then strikes a sweep under way rather than one that never began.
    ASSERT_TRUE(eventually([&] { return app.looksAt().yaw == -1370; }));
    app.set("fail.A2=1");
    EXPECT_TRUE(app.shows(kFailureNotice));
    EXPECT_TRUE(app.shows("panoramaWindow"));
    EXPECT_TRUE(storedFiles() == files) << "a failed sweep keeps the old panorama";

    app.click("Delete the panorama");
    app.click("QuestionPop/Delete");
    EXPECT_TRUE(app.shows("Click to take a panorama"));
    EXPECT_TRUE(storedFiles().isEmpty());
    // Deleting the panorama by hand takes the areas with it, unlike the loss of damaged maps,
    // after which they stay.
    EXPECT_EQ(app.areas().trackForboddenCurCount(), 0);
}

struct Mounting {
    int rotation;
    std::vector<GimbalAngles> way;  ///< The last is where the camera looks before and after the sweep.
    GimbalAngles atArea;
};

// GoogleTest finds this function by its name and uses it to describe the parameter when a test
// fails.
void PrintTo(const Mounting& mounting, std::ostream* stream) {
    *stream << "rotation" << mounting.rotation;
}

class MountedSweep : public testing::TestWithParam<Mounting> {};

TEST_P(MountedSweep, RunsAlongTheRoom) {
    const Mounting& mounting = GetParam();
    AreasProgram app;
    app.turnPortraitVideoOn();
    app.set("rotation=" + std::to_string(mounting.rotation));
    // The program has to know the rotation before the format is chosen and the editor opened,
    // since the way of the sweep depends on it.
    ASSERT_TRUE(eventually([&] { return app.camera().cameraRotate() == mounting.rotation; }));
    app.useFormat("736x1280P30");
    app.choose("Pause areas");
    ASSERT_TRUE(sweeps(app));
    EXPECT_EQ(movesOf(app), mounting.way);
    EXPECT_GT(likenessOfPlace(app, mounting.atArea, {20, 90, 124, 114}), 0.8);
    app.drag("panoramaWindow", {-500, 0});
    EXPECT_TRUE(app.turnsTo(mounting.way.front()));
}

// Upright, the sweep turns the yaw from -670 to 670. With the camera on its side, the pitch is
// what moves along the room: the yaw stays at -900 or 900 while the pitch runs from -400 to 850
// for rotation 1 and back down for rotation 3.
INSTANTIATE_TEST_SUITE_P(
    Portrait, MountedSweep,
    testing::Values(
        Mounting{
            0, {{-670, 0}, {-450, 0}, {-230, 0}, {-10, 0}, {210, 0}, {430, 0}, {670, 0}, {0, 0}}, {300, 0}},
        Mounting{1,
                 {{-900, -400},
                  {-900, -190},
                  {-900, 18},
                  {-900, 226},
                  {-900, 434},
                  {-900, 642},
                  {-900, 850},
                  {-900, 0}},
                 {-900, 300}},
        Mounting{
            3,
            {{900, 850}, {900, 642}, {900, 434}, {900, 226}, {900, 18}, {900, -190}, {900, -400}, {900, 0}},
            {900, -300}}));

TEST(Sweep, TellsTheStitcherThatAnOverturnedCameraLooksTheOtherWay) {
    // Gimbal angles are tenths of a degree and the stitcher's are degrees. Half a turn flips both
    // signs, so 450 and 200 become -45 and -20.
    const SweepPath::Direction direction = SweepPath({.rotation = 2}).directionOf({450, 200});
    EXPECT_EQ(std::pair(direction.yaw, direction.pitch), std::pair(-45.0F, -20.0F));
}

TEST(Sweep, EndsWithItsEditorAndNeverTouchesTheNextCamera) {
    AreasProgram app({"--camera", "4c06", "--camera", "4c06"});
    // Either of the two cameras may be the selected one, so its index is found by its serial
    // number. The other one is then 1 - first.
    const std::size_t first = app.camera().serialNum().toStdString() == app.serial(0) ? 0 : 1;
    app.areas().setEnterSettingPage(true);
    app.areas().addForiddenArea({0, 0, 100, 100});
    app.click("Click to take a panorama");
    ASSERT_TRUE(eventually([&] { return app.looksAt(first).yaw == -1370; }));

    app->cameras.setCameraIdx(1 - app->cameras.cameraIdx());
    EXPECT_FALSE(app.areas().enterSettingPage());
    EXPECT_EQ(app.areas().panoImageState(), Surface::None);
    EXPECT_EQ(app.areas().trackForboddenCurCount(), 0);
    EXPECT_TRUE(eventually([&] { return app.unit("B23", first) == "00"; }));
    EXPECT_TRUE(app.unit("B21", first).startsWith("81"));
    // A sweep that ran to its end would have turned back to yaw 0. A negative yaw shows that the
    // cancelled one sent no such move.
    EXPECT_LT(app.looksAt(first).yaw, 0) << "the gimbal stays where it was cancelled";
    for (const char* control : {"A2", "B21", "B23"})
        EXPECT_EQ(app.writes(control, 1 - first), QStringList());
}

TEST(Sweep, LeavesThePresetInUseWhichBringsTheViewBack) {
    AreasProgram app;
    app->controls.presets().use(app.addPreset());
    app.areas().setEnterSettingPage(true);
    app.click("Click to take a panorama");
    ASSERT_TRUE(eventually([&] { return app.looksAt().yaw == -1370; }));
    app.areas().setEnterSettingPage(false);
    // The sweep has turned the camera away from the preset that was in use. Clicking that same
    // preset must move the camera back, not count as already done.
    app.click("preset0/Thumbnail");
    EXPECT_TRUE(app.turnsTo({}));
}

TEST(Sweep, FailsWithACoveredLens) {
    AreasProgram app;
    QImage cover(640, 360, QImage::Format_RGB888);
    cover.fill(Qt::black);
    const std::string file = app.pc().folder() / "cover.png";
    ASSERT_TRUE(cover.save(file.c_str()));
    app.set("scene=" + file);
    app.areas().setEnterSettingPage(true);
    // Waits for the black scene to arrive in the live picture, or the sweep could still use frames
    // of the room. The surface can be null at first, which counts as not yet.
    ASSERT_TRUE(eventually([&] {
        const QVideoSink* const surface = app.areas().videoSurface();
        const QImage live = surface ? surface->videoFrame().toImage() : QImage();
        return !live.isNull() && live.pixelColor(live.rect().center()).value() < 8;
    }));
    const platform::clock::Faster faster(10);
    app.click("Click to take a panorama");
    EXPECT_TRUE(app.shows(kFailureNotice));
    EXPECT_EQ(app.looksAt(), GimbalAngles());
    EXPECT_TRUE(storedFiles().isEmpty());
}

TEST(Sweep, IsOfferedAgainWhenTheStoredPictureIsDamaged) {
    AreasProgram app;
    ASSERT_TRUE(QDir().mkpath(PathHelper::GetUserDataDir({})));
    const QString picture = PanoramaFiles(app.camera().serialNum(), {1280, 720}).pictureFor({});
    ASSERT_TRUE(QImage(530, 62, QImage::Format_RGB888).save(picture));
    app.areas().setEnterSettingPage(true);
    ASSERT_TRUE(app.shows("panoramaWindow"));
    // Cuts the picture to 20 bytes, too few to decode. The file still exists, so finding it isn't
    // enough to show a panorama.
    ASSERT_TRUE(QFile::resize(picture, 20));
    app.areas().onPictureChanged();
    EXPECT_EQ(app.areas().panoImageState(), Surface::None);
    EXPECT_TRUE(app.shows("Click to take a panorama"));
}

TEST(Sweep, IsOfferedAgainWhenTheStoredMapsAreDamagedAndTheAreasStay) {
    AreasProgram app;
    const PanoramaFiles files(app.camera().serialNum(), {1280, 720});
    ASSERT_TRUE(QDir().mkpath(PathHelper::GetUserDataDir({})));
    ASSERT_TRUE(QImage(530, 62, QImage::Format_RGB888).save(files.pictureFor({})));
    app.areas().setEnterSettingPage(true);
    ASSERT_TRUE(app.shows("panoramaWindow"));
    app.areas().addForiddenArea({0, 0, 100, 100});
    ASSERT_TRUE(eventually([&] { return app.areas().trackForboddenCurCount() == 1; }));
    // Opening for writing creates an empty description, and the temporary QFile closes it at once.
    // Up to here there were no maps at all and the panorama was shown, so it is the damaged
    // description, not a lack of maps, that makes the program offer a new sweep.
    ASSERT_TRUE(QFile(files.PanoBasePath() + "yaw_pich.yml").open(QFile::WriteOnly));
    app.areas().onPictureChanged();
    EXPECT_TRUE(app.shows("Click to take a panorama"));
    EXPECT_EQ(app.areas().trackForboddenCurCount(), 1);
}

TEST(Sweep, AResetDeletesThePanorama) {
    AreasProgram app;
    const PanoramaFiles files(app.camera().serialNum(), {1280, 720});
    ASSERT_TRUE(QDir().mkpath(PathHelper::GetUserDataDir({})));
    ASSERT_TRUE(QImage(530, 62, QImage::Format_RGB888).save(files.pictureFor({})));
    app.areas().setEnterSettingPage(true);
    EXPECT_TRUE(app.shows("panoramaWindow"));
    app->cameras.resetCameraSettings(0);
    EXPECT_FALSE(app.areas().enterSettingPage());
    EXPECT_TRUE(storedFiles().isEmpty());
}

}  // namespace
