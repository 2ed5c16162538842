/*
 * Feeds a staircase of known greys to the simulated camera and checks that the thumbnail, the
 * photo and the recordings give the same greys back, first from the camera itself and then from
 * the virtual camera. The scene is painted once and saved as a PNG; the outputs are decoded to a
 * QImage and measured by one function. Painter and measurement must therefore agree on kSteps, on
 * greyOf() and on where the columns lie.
 */
#include <QDir>
#include <QPainter>

#include "controls_fixture.h"
#include "support/ffmpeg_tool.h"
#include "support/video_call.h"

using namespace Webcam;

namespace {

constexpr int kSteps = 12;

// Integer division drops the rest: step 0 gives 0, step 5 gives 1275 / 11 = 115, and step 11 gives
// exactly 255.
int greyOf(int step) {
    return step * 255 / (kSteps - 1);
}

/// From black to white, from left to right.
QImage greys() {
    QImage picture(1280, 720, QImage::Format_RGB32);
    QPainter painter(&picture);
    for (int step = 0; step < kSteps; ++step) {
        const int left = step * picture.width() / kSteps;
        // The rectangle is a full picture wide and gets clipped at the right edge. The next step
        // paints over all but its own column, so rounding of left can't leave a gap.
        painter.fillRect(left, 0, picture.width(), picture.height(),
                         QColor::fromRgb(greyOf(step), greyOf(step), greyOf(step)));
    }
    return picture;
}

/// How far the picture's colours are from these greys.
int farthestFromGreys(const QImage& picture) {
    // A file that can't be read counts as the worst distance, so polling goes on and a final check
    // fails.
    if (picture.isNull()) return 255;
    int farthest = 0;
    for (int step = 0; step < kSteps; ++step) {
        // Reads the middle of the column, away from edges that compression blurs. At a width of
        // 1280, step 0 is read at x = 53 and step 11 at x = 1226.
        const QColor color =
            picture.pixelColor((2 * step + 1) * picture.width() / (2 * kSteps), picture.height() / 2);
        for (const int channel : {color.red(), color.green(), color.blue()})
            farthest = std::max(farthest, std::abs(channel - greyOf(step)));
    }
    return farthest;
}

/// Of a photo or a video.
QImage firstPictureOf(const QString& file) {
    const std::string picture = file.toStdString() + ".png";
    return QImage(
        QString::fromStdString(madeByFfmpeg(picture, "-i 'file:" + file.toStdString() + "' -frames:v 1")));
}

TEST(Colors, OfPhotosRecordingsAndThumbnailsAreTheCamerasAlsoFromTheVirtualCamera) {
    ControlledProgram app;
    CameraPreviewer& preview = app->previewer;
    const QString scene = QString::fromStdString((app.pc().folder() / "greys.png").string());
    ASSERT_TRUE(greys().save(scene));
    app.set("scene=" + scene.toStdString());
    ASSERT_TRUE(eventually([&] { return app->virtualCamera.hasVirtualCamera() && preview.previewing(); }));
    for (const bool isVirtual : {false, true}) {
        SCOPED_TRACE(isVirtual);
        const QDir folder(scene + (isVirtual ? ".virtual" : ".camera"));
        app->settings.setCapturePath(folder.path());
        app->settings.setRecordingPath(folder.path());
        preview.setVirtual(isVirtual);
        const QString thumbnail = folder.filePath("thumbnail.jpg");
        ASSERT_TRUE(folder.mkpath("."));
        // Each try makes a new thumbnail, because one made during the switch may still show the
        // earlier picture. The tolerance of 4 leaves room for lossy compression.
        EXPECT_TRUE(eventually([&] {
            return preview.isVirtual() == isVirtual && preview.previewing() &&
                   !preview.GenerateThumbnails(thumbnail).isEmpty() &&
                   farthestFromGreys(QImage(thumbnail)) <= 4;
        })) << farthestFromGreys(QImage(thumbnail));
        preview.capturePic();
        for (int format = 0; format < preview.recordFormats().size(); ++format) {
            preview.setRecordFormatIndex(format);
            preview.startRecording();
            ASSERT_TRUE(eventually([&] { return preview.recordingTime() != "00:00"; }));
            preview.stopRecording();
            // The recorder must have finished before the next format is set, and before the folder
            // is listed.
            ASSERT_TRUE(eventually([&] { return preview.recorderIdle(); }));
        }
        // Listed before firstPictureOf() names its PNG files in this same folder, so they are
        // neither counted nor checked.
        const QStringList files = folder.entryList(QDir::Files);
        EXPECT_EQ(files.size(), 4);
        for (const QString& file : files)
            EXPECT_LE(farthestFromGreys(firstPictureOf(folder.filePath(file))), 4) << file.toStdString();
    }
    endPreview(app);
}

}  // namespace
