/*
 * Puts the program into a simulated call through its virtual camera and compares two views: the
 * user's own preview and what the other side receives. The look of the bare room is taken first
 * and serves as the measure for sharp and blurred pictures later. The tests then open and close
 * the editors, record, take a photo or a panorama, and check who gets to see the room.
 */
#include <QDir>
#include <QImage>
#include <QSignalSpy>

#include "areas_program.h"
#include "platform/system/clock.h"
#include "support/ffmpeg_tool.h"
#include "support/video_call.h"
#include "support/watched_call.h"

using namespace Webcam;

namespace {

/// A user in a call, with a blur and a magenta overlay.
class AreasInACall : public testing::Test {
protected:
    void SetUp() override {
        // Must come before the blur is switched on, since later pictures are compared with this
        // one.
        ASSERT_TRUE(eventually([&] { return (room = previewed(app)).detail > 0; }));
        ASSERT_TRUE(eventually([&] { return app->virtualCamera.hasVirtualCamera(); }));
        app->virtualCamera.setEnableBlurred(true);
        app->previewer.setVirtual(true);
        // The call starts further below, after blur and overlay are visible, so that pictures from
        // the change-over don't count against the program.
        ASSERT_TRUE(eventually([&] { return previewed(app).isBlurred(room); }));
        QImage logo(320, 180, QImage::Format_RGB888);
        logo.fill(Qt::magenta);
        const std::string file = app.pc().folder() / "logo.png";
        ASSERT_TRUE(logo.save(file.c_str()));
        app->overlays.controller.setEnabled(true);
        app->overlays.controller.addImageOverlayToCanvas(QString::fromStdString(file), 0.5, 0.5, 0, 0);
        ASSERT_TRUE(
            eventually([&] { return !magentaIn(app->previewer.stream().latestFrame().toImage()).isNull(); }));
        call.emplace(app.pc());
        expectTheOthersSeeNoRoom();
    }
    void TearDown() override {
        // The watcher goes before the preview ends, and thus sees nothing of the shutdown.
        call.reset();
        endPreview(app);
    }
    /// In all pictures since the last look, and in some that are yet to come.
    void expectTheOthersSeeNoRoom() {
        const int before = call->soFar().all;
        // More than 20 new pictures are required, otherwise a call that has stalled would pass
        // with no bare picture at all.
        EXPECT_TRUE(eventually([&] { return call->soFar().all > before + 20; })) << "the call goes on";
        EXPECT_EQ(call->take().bare, 0);
    }

    AreasProgram app;
    Look room;
    std::optional<WatchedCall> call;
};

TEST_F(AreasInACall, EveryWayInShowsTheRoomToTheUserAlone) {
    const std::function<void()> ways[] = {[&] { app.click("ptzPane/Set pause areas"); },
                                          [&] { app.choose("Pause areas"); },
                                          [&] { app.choose("Tracking angles"); }};
    for (const auto& enter : ways) {
        enter();
        // The user's preview has to be sharp at the very time when the call must not be.
        EXPECT_TRUE(eventually([&] { return app->areas.editorOpen() && previewed(app).isSharp(room); }));
        expectTheOthersSeeNoRoom();
        app.click("SheetTitleBar/Close");
        EXPECT_TRUE(eventually([&] { return previewed(app).isBlurred(room); }));
        // Also covers the pictures sent while the editor was closing and the blur came back for
        // the user.
        expectTheOthersSeeNoRoom();
    }
}

TEST_F(AreasInACall, ARecordingAndAPhotoShowWhatTheOthersSee) {
    // A folder apart from logo.png, which would otherwise be taken for a picture of the film
    // below.
    const QDir folder(QString::fromStdString(app.pc().folder() / "recorded"));
    ASSERT_TRUE(folder.mkpath("."));
    app->settings.setRecordingPath(folder.path());
    app->previewer.startRecording();
    // Compares text, which works because both sides have the same fixed width: "00:00" sorts
    // before "00:01".
    ASSERT_TRUE(eventually([&] { return app->previewer.recordingTime() >= "00:01"; }));
    app.click("ptzPane/Set pause areas");
    ASSERT_TRUE(eventually([&] { return previewed(app).isSharp(room); }));
    app->settings.setCapturePath(folder.path());
    // Has to exist before the photo is requested, or the signal could be missed.
    QSignalSpy photo(&app->previewer, &CameraPreviewer::captureFinished);
    app->previewer.capturePic();
    ASSERT_TRUE(eventually([&] { return !photo.isEmpty(); }));
    const QString taken = folder.filePath(folder.entryList({"*.JPG"}).value(0));
    EXPECT_TRUE(lookOf(QImage(taken)).isBlurred(room)) << "a photo does too";
    app.click("SheetTitleBar/Close");
    ASSERT_TRUE(eventually([&] { return previewed(app).isBlurred(room); }));
    app->previewer.stopRecording();
    // The film is read after the recorder has finished with it.
    ASSERT_TRUE(eventually([&] { return app->previewer.recorderIdle(); }));

    const std::string film = folder.filePath(folder.entryList({"*.mp4"}).value(0)).toStdString();
    // Writes each picture of the film as 1.png, 2.png and so on. They span the time before, during
    // and after the editor, and the minimum of 30 keeps a nearly empty film from passing.
    madeByFfmpeg(folder.filePath("%d.png").toStdString(), "-i '" + film + "'");
    const QStringList pictures = folder.entryList({"*.png"});
    EXPECT_GT(pictures.size(), 30);
    for (const QString& picture : pictures)
        EXPECT_TRUE(lookOf(QImage(folder.filePath(picture))).isBlurred(room)) << picture.toStdString();
}

TEST_F(AreasInACall, ThePanoramaShowsTheRoomWithoutOverlays) {
    app.choose("Pause areas");
    app.set("clock=10");
    const platform::clock::Faster faster(3);
    app.click("Click to take a panorama");
    ASSERT_TRUE(
        eventually([&] { return app.areas().panoImageState() == TrackForbiddenAreaSurface::Success; }));
    const QImage panorama(app.areas().panoImageUrl().toLocalFile());
    EXPECT_EQ(panorama.size(), QSize(530, 62));
    // SetUp has seen the magenta overlay in the preview, so its absence here means that the
    // panorama leaves it out.
    EXPECT_TRUE(magentaIn(panorama).isNull());
    expectTheOthersSeeNoRoom();
}

}  // namespace
