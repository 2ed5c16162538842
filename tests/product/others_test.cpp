/*
 * Lets a video call watch the virtual camera while the user does one deed after another, and
 * counts the pictures that show what should stay hidden. Each deed goes through during(), which
 * does it, waits for further pictures and compares the call's counters with the limits of the
 * deed's Nature. The deeds of a test build on each other: each starts from the state that the one
 * before has left, so their order matters. The fixtures prepare the cameras, overlays and the
 * blur, and prove first that the measure recognises a bare room.
 */
#include <future>

#include <opencv2/core.hpp>

#include "desktop/camera/device/camera_reset.h"
#include "desktop/virtual_camera/backgrounds/builtin_backgrounds.h"
#include "product/memory_diary.h"
#include "product/user.h"
#include "support/ffmpeg_tool.h"
#include "support/video_call.h"
#include "support/virtual_camera.h"
#include "support/watched_call.h"

using namespace Webcam;
using namespace std::chrono_literals;

namespace {

// The values are indices: of the cameras in the program's arguments, for app.serial() and
// app.state(), and of kOverlayAt.
enum Camera : std::size_t { kOwn, kOther };

// The parameter of the tests. Its name becomes part of the test's name, so it may hold only
// letters, digits and underscores.
struct Cameras {
    const char* name;
    const char* own;  ///< Its serial number, which gives it its place in the list. The other one has SN2.
    bool slow;        ///< Both answer as slowly as real ones.
};

/// What others see of a deed by its nature.
struct Nature {
    /// Each camera and each shape of the picture has its own, a new service needs a moment to read them, and
    /// a reset deletes them.
    bool otherOverlays = false;
    bool black = false;      ///< The user has hidden himself by the camera's privacy mode.
    bool onlyBoard = false;  ///< The smart whiteboard is in use all the time.
    // The longest run of equal pictures that passes, at 30 pictures a second.
    int stillSeconds = 2;
};

/// A camera has to open, perhaps for a new service, which the application misses within a second.
constexpr Nature kCameraOpens{.otherOverlays = true, .stillSeconds = 3};
/// There is no picture of a camera for some time, or there was none before.
constexpr Nature kNoCamera{.otherOverlays = true, .stillSeconds = 60};
// Black pictures are all alike, so a minute of them passes: 30 * 60 = 1800.
constexpr Nature kBlack{.black = true, .stillSeconds = 60};

/// A user in a call with one of his two cameras, who has chosen that nobody sees his room, and an overlay.
class WhatOthersSee : public testing::TestWithParam<Cameras> {
protected:
    // The order counts: the preset is saved before the blur is chosen, so that a later deed can go
    // back to a state without effects. The blur comes only after the call has seen the bare room;
    // otherwise a count of 0 bare pictures would prove nothing.
    void SetUp() override {
        use(kOwn);
        addOverlay(kOwn);
        user.savePreset();
        ASSERT_TRUE(eventually([&] { return app->controls.presets().itemById(0).valid; }));
        call.emplace(app.pc());
        ASSERT_TRUE(eventually([&] { return call->soFar().bare > 0; })) << "the measure knows the bare room";
        choose("blurTile");
        ASSERT_TRUE(eventually([&] { return isAsChosen(); }));
        if (!GetParam().slow) return;
        for (const Camera camera : {kOwn, kOther})
            Camsim::tell({"set", app.serial(camera), "delay=50", "settling=500"});
    }
    void TearDown() override {
        // The call ends before the preview and the service do, so it doesn't see them go.
        call.reset();
        app->previewer.closePreviewByUser();
        killService();  // It would wait some seconds for the application that was killed.
    }

    /// Whether the next pictures hide the room and have the overlay.
    bool isAsChosen() {
        // Drops the counts of earlier pictures, so that the verdict rests on the next ten or more.
        std::ignore = call->take();
        if (!getsPictures(&WatchedCall::Pictures::all, 10)) return false;
        const WatchedCall::Pictures seen = call->take();
        return seen.bare == 0 && seen.withoutOverlay == 0;
    }

    // Ten pictures have to come first, as no lit picture among none would say nothing.
    bool isBlack() {
        std::ignore = call->take();
        return getsPictures(&WatchedCall::Pictures::all, 10) && call->take().lit == 0;
    }

    /// Does it, and looks at all pictures from its start until it has had its effect.
    void during(const std::string& deed, const std::function<void()>& act, const Nature& nature) {
        call->name(deed);
        const auto start = std::chrono::steady_clock::now();
        // A step that can't be done fails the test but doesn't end it: the pictures are judged all
        // the same, and the next deed follows.
        try {
            act();
        } catch (const std::runtime_error& obstacle) {
            ADD_FAILURE() << deed << ": " << obstacle.what();
        }
        // Waits for 15 further pictures, half a second, or 150 in a long call. A call that gets no
        // more pictures fails here.
        EXPECT_TRUE(getsPictures(&WatchedCall::Pictures::all, afterwards)) << deed;
        const WatchedCall::Pictures seen = call->take();
        EXPECT_EQ(seen.bare, 0) << deed << ": so many of " << seen.all << " pictures showed the room";
        // A limit that doesn't apply compares 0 with 0. onlyBoard and black add a demand, while
        // otherOverlays lifts one.
        EXPECT_EQ(nature.onlyBoard ? seen.withWall : 0, 0) << deed << ": so many showed more than the board";
        EXPECT_EQ(nature.otherOverlays ? 0 : seen.withoutOverlay, 0)
            << deed << ": so many lacked the overlay";
        EXPECT_EQ(nature.black ? seen.lit : 0, 0) << deed << ": so many weren't black";
        // The usual 2 seconds allow 60 equal pictures in a row, kCameraOpens allows 90.
        EXPECT_LE(seen.longestStill, 30 * nature.stillSeconds) << deed << ": so many were the same";
        const std::chrono::duration<double> took = std::chrono::steady_clock::now() - start;
        std::cout << deed << ": " << seen.all << " pictures, " << seen.fresh << " of them fresh, "
                  << seen.longestStill << " the same, " << took.count() << " s" << std::endl;
    }
    void during(const std::string& deed, const std::function<void()>& act) { during(deed, act, {}); }

    // The kind is a pointer to one of the counters, so one method can wait for all, fresh or bare
    // pictures. It counts from now on: with 40 before and a number of 10 it waits for 50.
    bool getsPictures(int WatchedCall::Pictures::*kind, int number) {
        const int before = call->soFar().*kind;
        return eventually([&] { return call->soFar().*kind >= before + number; });
    }
    /// The call has the camera's picture again, after the placeholder or the last one.
    bool isLive() { return getsPictures(&WatchedCall::Pictures::fresh, 5); }
    // Time is measured in pictures that arrive, 30 for a second, so this also fails if the call
    // stands still.
    void goOnFor(int seconds) { EXPECT_TRUE(getsPictures(&WatchedCall::Pictures::all, 30 * seconds)); }

    // The camera's place in the list depends on its serial number and on what is plugged in, so it
    // is looked up anew each time. After a start or a plug the camera may need a while to appear.
    // The method returns when both the preview and the virtual camera run.
    void use(Camera camera) {
        const QString serial = QString::fromStdString(app.serial(camera));
        ASSERT_TRUE(eventually([&] { return app->cameras.GetCameraBySerial(serial) != nullptr; }));
        app->cameras.setCameraIdx(
            app->cameras.cameraList().indexOf(app->cameras.GetCameraBySerial(serial).get()));
        ASSERT_TRUE(eventually([&] { return effects().hasVirtualCamera() && app->previewer.previewing(); }));
    }
    void plug(Camera camera) { Camsim::tell({"plug", app.serial(camera)}); }
    void unplug(Camera camera) { Camsim::tell({"unplug", app.serial(camera)}); }

    /// Others come to see this camera with its own overlay and beauty, and not with the other one's.
    bool othersSee(Camera camera) {
        // In a picture 1280 wide, the overlay's middle must be within 15 pixels of 640 for the
        // first camera, and of 320 for the other. The comparison with isBronzed() needs beauty on
        // the first camera only, which WhatOthersSeeOfTwoCameras sets up; in the plain fixture
        // this would wait in vain for kOwn.
        return eventually([&] {
            const QImage picture = call->picture();
            const double shift = magentaIn(picture).center().x() - kOverlayAt[camera] * picture.width();
            return !picture.isNull() && std::abs(shift) < 15 && isBronzed(picture) == (camera == kOwn);
        });
    }
    /// Beauty makes it redder than the room is.
    static bool isBronzed(const QImage& picture) {
        // This format has four bytes for each pixel, so rows have no padding and the matrix can
        // use them in place. On a little-endian machine the bytes are blue, green, red: mean[2] is
        // red and mean[1] green.
        const QImage pixels = picture.convertToFormat(QImage::Format_RGB32);
        const cv::Scalar mean =
            cv::mean(cv::Mat(pixels.height(), pixels.width(), CV_8UC4, const_cast<uchar*>(pixels.bits())));
        return mean[2] - mean[1] > 2.5;
    }

    VirtualCameraZeruzezera& effects() { return app->virtualCamera; }
    ColorPicker& picker() { return app->virtualCameraFeature.colorPicker(); }
    void choose(const QString& tile) {
        app.scrollTo(tile, "Effects");
        app.click(tile);
    }
    /// A video in which a square moves. Without it, pictures of a whiteboard would all be the same.
    void addOverlay(Camera camera) {
        // The square starts at x = 20 and goes 2 pixels further in each picture. In the last of
        // the 120 it is at 20 + 2 * 119 = 258 and ends at 298, still inside the 320 of the
        // magenta, whose outer edges therefore stay where they are.
        const std::string file =
            madeByFfmpeg(app.pc().folder() / "logo.mp4",
                         "-f lavfi -i color=magenta:s=320x180:r=30 -f lavfi -i color=black:s=40x40:r=30 "
                         "-filter_complex 'overlay=x=20+2*n:y=70' -frames:v 120 -c:v mpeg4 -q:v 2");
        OverlayZeruzezera& overlays = app->overlays.controller;
        // Two of the same number would take each other's place.
        if (camera == kOwn) overlays.removeOverlay(overlays.addDefaultTextOverlay());
        overlays.addVideoOverlayToCanvas(QString::fromStdString(file), kOverlayAt[camera], 0.5, 0, 0);
        ASSERT_TRUE(
            eventually([&] { return !magentaIn(app->previewer.stream().latestFrame().toImage()).isNull(); }));
        // The video lasts only four seconds, so it has to start again and again to be there for a
        // whole test.
        overlays.updateOverlayLoop(overlays.viewModel()->selectedId(), true);
        overlays.selectOverlay(0);
    }
    /// The user's own background, beside the built-in ones.
    QString addOwnBackground() {
        QImage picture(1280, 720, QImage::Format_RGB32);
        picture.fill(QColor(40, 60, 160));
        const QString file = QString::fromStdString(app.pc().folder() / "own.png");
        EXPECT_TRUE(picture.save(file));
        effects().appendFiles({QUrl::fromLocalFile(file)});
        // The number follows those of the built-in ones, which holds as long as this is the only
        // own one. The test that adds it twice deletes the first before.
        return QString("background%1").arg(kBuiltinBackgrounds);
    }
    void scanWhiteboard() {
        // Ends when the scanned board is offered. It is in use only after a click on "useBoard".
        app.click("whiteboardButton/modeMenu");
        app.click("whiteboardKind1");
        EXPECT_TRUE(app.shows("ScannedBoards/pin"));
    }
    void startProgram(const Nature& nature = {}) {
        // The call goes on during the restart, so pictures from the time without the program count
        // as well.
        during(
            "start of the program",
            [&] {
                app.restart();
                EXPECT_TRUE(eventually([&] { return app->previewer.previewing(); }));
            },
            nature);
    }
    void killService() {
        // SIGKILL can't be caught, so the service has no chance to tidy up, as in a crash. Only
        // processes of this test's PC are hit.
        for (const int service : processesOn(app.pc(), "VcamService"))
            kill(service, SIGKILL);
    }
    void endService() {
        killService();
        // The old service is gone, so fresh pictures can only come from a new one.
        EXPECT_TRUE(isLive());
    }

    /// Pictures after a deed, in which its late effects show. LONG_CALL=1 makes it five seconds.
    const int afterwards = qEnvironmentVariableIsSet("LONG_CALL") ? 150 : 15;

    static constexpr std::array kOverlayAt{0.5F, 0.25F};  ///< For each camera, from the left.
    static constexpr int kBronze = 4;
    // The look of the picture that the call gets when there is no camera at all.
    const Look notice = lookOf(
        QImage(resourcesFolder() + "/placeholder/placeholder.png").convertToFormat(QImage::Format_RGB32));

    // The order of the arguments gives the cameras their indices, kOwn first. User refers to the
    // program, so it has to be declared after it; members go in reverse order, the call first.
    ControlledProgram app{{"--camera", std::string("4c06:") + GetParam().own, "--camera", "4c05:SN2"}};
    User user{app};
    std::optional<WatchedCall> call;
};

/// His other camera has no background, and an overlay of its own; only the first one has beauty.
class WhatOthersSeeOfTwoCameras : public WhatOthersSee {
protected:
    // The other camera comes first, because the base class then turns to the user's own one, which
    // is so the one used last. Beauty is set while that one is in use, and so belongs to it alone.
    void SetUp() override {
        use(kOther);
        addOverlay(kOther);
        WhatOthersSee::SetUp();
        effects().setBeautyFilterParams(kBronze, 100);
        goOnFor(2);  // A call that ends before the service can tell it from the preview isn't remembered.
    }
};

// SN1 comes before the other camera's SN2 in the list and SN3 after it, so the two sets cover both
// places.
constexpr Cameras kFirstOfQuick{"TheFirstOfQuickCameras", "SN1", false};
constexpr Cameras kSecondOfSlow{"TheSecondOfSlowCameras", "SN3", true};
const auto nameOf = [](const auto& info) { return info.param.name; };
INSTANTIATE_TEST_SUITE_P(With, WhatOthersSee, testing::Values(kFirstOfQuick, kSecondOfSlow), nameOf);
INSTANTIATE_TEST_SUITE_P(With, WhatOthersSeeOfTwoCameras, testing::Values(kSecondOfSlow), nameOf);

// Goes through the kinds of background in one call. The default Nature holds for nearly all of
// them: no bare room, no missing overlay, at most two seconds of standstill.
TEST_P(WhatOthersSee, IsAsChosenWhileEffectsChange) {
    startProgram();
    during("strong blur", [&] { effects().setBlurredMode(2); });
    during("weaker blur", [&] { effects().setBlurRadiusPro(50); });
    during("picture", [&] { choose("background3"); });
    during("video", [&] { effects().backgroundReplace(true, 13, builtinBackgroundFile(13)); });
    during("own picture", [&] { choose(addOwnBackground()); });
    during("green screen", [&] {
        // The scene turns green before the key is switched on, as keying only hides what has the
        // key's colour. For the same reason the box is switched off below before the room returns.
        app.set("scene=green");
        app.scrollTo("greenScreenBox", "Effects");
        app.click("greenScreenBox");
        app.click("OpenGreenScreenCutoutPop/Turn on");
        EXPECT_TRUE(eventually([&] { return effects().chromaKeyEnabled() && !picker().picking(); }));
    });
    during("key colour by hand", [&] {
        app.click("greenScreenSettings");
        app.click("takePipette");
        // While the colour is being picked, the preview shows the scene as it is. The call
        // mustn't, which during() checks from its pictures.
        EXPECT_TRUE(eventually([&] {
            const QImage shown = app.previewed().toImage();
            return !shown.isNull() && shown.pixelColor(20, 40).green() > 130;
        })) << "the user alone sees the green screen";
        // The point is the one whose green was just checked, turned from the pipette's coordinates
        // into the window's.
        const QPoint screen = app.item("pipette").mapToScene({20, 40}).toPoint();
        QTest::mouseClick(&app.window(), Qt::LeftButton, {}, screen);
        EXPECT_TRUE(eventually([&] { return !picker().picking(); }));
    });
    during("automatic key colour", [&] {
        app.click("autoPickColor");
        EXPECT_TRUE(eventually([&] { return !picker().picking(); }));
        app.click("greenScreenSettings");
    });
    during("green screen off", [&] { app.click("greenScreenBox"); });
    during("end of the green screen", [&] { app.set("scene=room"); });
    during("deletion of the background", [&] {
        const QString own = QString("background%1").arg(kBuiltinBackgrounds);
        app.scrollTo(own, "Effects");
        app.hover(own);
        app.click(own + "/delete");
        app.click("DeleteQuestion/Delete");
        // When the background in use is deleted, blur has to take its place, and not the bare
        // room.
        EXPECT_TRUE(eventually([&] { return effects().isBlurred(); }));
    });
    // The preset comes from SetUp(), before a background was chosen. Still no picture may show the
    // room after its use.
    during("preset without effects", [&] {
        user.usePreset();
        EXPECT_TRUE(eventually([&] { return app->controls.presets().getSelectId() == 0; }));
    });
    during(
        "loss of the background's file",
        [&] {
            // The file goes while it is in use, and then the service, so that the new one has to
            // start without it and must hide the room all the same.
            choose(addOwnBackground());
            std::filesystem::remove(app.pc().folder() / "own.png");
            endService();
        },
        kCameraOpens);
}

TEST_P(WhatOthersSee, IsAsChosenWhileTheCameraMovesAndItsPictureBeginsAnew) {
    startProgram();
    during("pause areas", [&] {
        app.open("View");
        app.click("ptzPane/Set pause areas");
        app.click("Add an area");
        EXPECT_TRUE(app.shows("area1"));
    });
    during("sweep", [&] {
        constexpr int kFirstStop = -1370;
        app.click("Click to take a panorama");
        // Waits for the first stop only, and not for the end of the sweep.
        EXPECT_TRUE(eventually([&] { return app.number("yaw") == kFirstStop; }));
    });
    during("end of the pause areas", [&] {
        app.click("SheetTitleBar/Close");
        app.click("ptzPane/reset");
        EXPECT_TRUE(eventually([&] { return app.number("yaw") == 0; }));
    });
    // Blur belongs to mode 0, and other modes pause it. Each condition asks for both, so a deed
    // ends only when the camera has changed its mode and the effects have followed.
    const auto showsRoom = [&] { return app.number("mode") == 0 && effects().isBlurred(); };
    const auto showsOther = [&] { return app.number("mode") != 0 && effects().pauseBlurred(); };
    during("whiteboard", [&] {
        app.camera().setVideoModeToCamera(VideoMode::WhiteBoard);
        EXPECT_TRUE(eventually(showsOther));
    });
    during("end of the whiteboard", [&] {
        app.camera().exitAllMode();
        EXPECT_TRUE(eventually(showsRoom));
    });
    during("desk view", [&] {
        app.camera().deskViewClicked(CameraKorva::App);
        EXPECT_TRUE(eventually(showsOther));
    });
    during("end of the desk view", [&] {
        app.camera().exitAllMode();
        EXPECT_TRUE(eventually(showsRoom));
    });

    // With the preview or the virtual camera switched off the call must still get pictures, with
    // the overlay and without the room.
    during("preview off", [&] { app->previewer.closePreviewByUser(); });
    during("preview on", [&] {
        app->previewer.openPreviewByUser();
        EXPECT_TRUE(eventually([&] { return app->previewer.previewing(); }));
    });
    during("virtual camera off", [&] { app->previewer.setVirtual(false); });
    during("virtual camera on", [&] { app->previewer.setVirtual(true); });
    during(
        "reset",
        [&] {
            app->cameras.resetCameraSettings(app->cameras.cameraIdx());
            // The camera is missing for a while during the reset, so app.camera() is asked only
            // once there is one.
            EXPECT_TRUE(eventually([&] { return app->cameras.camera() && !app.camera().reset().running(); }));
        },
        {.otherOverlays = true});
    during(
        "end of the service", [&] { endService(); }, kCameraOpens);
}

TEST_P(WhatOthersSee, IsTheSmartWhiteboardAsLongAsItIsInUse) {
    during("portrait formats", [&] {
        app.camera().setVerticalModeEnabled(true);
        // A change of format interrupts the preview, so the deed ends when that is over.
        EXPECT_TRUE(
            eventually([&] { return app->previewer.previewing() && !app->previewer.resolutionSwitching(); }));
    });
    during("smart whiteboard", [&] { scanWhiteboard(); });
    during("another scan", [&] {
        app.click("rescan");
        EXPECT_TRUE(app.shows("ScannedBoards/pin"));
    });
    during("use of the board", [&] {
        app.click("useBoard");
        goOnFor(2);
    });
    // From here on the board is in use, and no picture may show the wall around it.
    const Nature board{.onlyBoard = true};
    // The switches overlap: mirror on, flip on, mirror off, flip off. So the board is seen with
    // one of them, with both and with none.
    for (const bool on : {true, false}) {
        during(
            "mirror",
            [&] {
                app.camera().setMirrorChecked(on);
                goOnFor(1);
            },
            board);
        during(
            "flip",
            [&] {
                app.camera().setVerticallyMirrorChecked(on);
                goOnFor(1);
            },
            board);
    }
    during(
        "no background", [&] { effects().setUseVirtualParam(true); }, board);
    // The board has to outlast a restart of the program.
    startProgram(board);
    during(
        "blur", [&] { effects().setBlurredMode(2); }, board);
    during("upright call",
           [&] {
               const std::vector<std::string> words{"open", "736x1280@30", "--seconds", "2"};
               // A second application asks for an upright picture for two seconds. It runs in a
               // thread of its own and is only polled, so that the program's events go on
               // meanwhile.
               const auto other = std::async(std::launch::async, runProgram, "vcamhost", words);
               EXPECT_TRUE(eventually([&] { return other.wait_for(0s) == std::future_status::ready; }));
               goOnFor(1);
           },
           {.otherOverlays = true, .onlyBoard = true});
    during("end of the smart whiteboard", [&] {
        app.click("whiteboardButton");
        EXPECT_TRUE(eventually([&] { return effects().isBlurred(); }));
    });

    // Outside of during(), because here the room is meant to be seen: the user has chosen no
    // effect. The tile is scrolled into sight first, so that its click comes right after the end
    // of the board.
    scanWhiteboard();
    app.click("useBoard");
    goOnFor(2);
    app.scrollTo("noEffectTile", "Effects");
    app.click("whiteboardButton");
    app.click("noEffectTile");
    EXPECT_TRUE(getsPictures(&WatchedCall::Pictures::bare, 10))
        << "the room, as chosen right after the board";
}

TEST_P(WhatOthersSeeOfTwoCameras, IsTheOneUsedLastOrTheOtherWithTheRoomHiddenAsWell) {
    during(
        "call by the other camera, and start of the program",
        [&] {
            app.restart([&] {
                // The old call and the service go before the camera is pulled out, so the new call
                // meets a new service which has only the other camera.
                call.reset();
                killService();
                unplug(kOwn);
                call.emplace(app.pc());
                EXPECT_TRUE(isLive());
            });
            EXPECT_TRUE(othersSee(kOther));
        },
        kCameraOpens);
    // The user's own camera was used last, so it has to take over again as soon as it is back,
    // without a click.
    const auto returnOfTheCamera = [&] {
        plug(kOwn);
        EXPECT_TRUE(othersSee(kOwn));
    };
    during("return of the camera", returnOfTheCamera, kCameraOpens);
    during(
        "loss of the camera",
        [&] {
            unplug(kOwn);
            EXPECT_TRUE(othersSee(kOther));
        },
        kCameraOpens);
    during(
        "loss of both cameras",
        [&] {
            unplug(kOther);
            EXPECT_TRUE(eventually([&] { return lookOf(call->picture()).isSharp(notice); }));
        },
        kNoCamera);
    during(
        "return of the other one",
        [&] {
            plug(kOther);
            EXPECT_TRUE(othersSee(kOther));
        },
        kNoCamera);
    during("return of both cameras", returnOfTheCamera, kCameraOpens);
    // The own camera is in use before the loop, so beginning with the other one makes each step a
    // real change.
    for (const Camera camera : {kOther, kOwn, kOther, kOwn}) {
        during(
            "choice of a camera",
            [&] {
                use(camera);
                EXPECT_TRUE(othersSee(camera));
            },
            kCameraOpens);
    }
}

TEST_P(WhatOthersSeeOfTwoCameras, IsNothingAfterPrivacyModeUntilTheUserShowsHimself) {
    const auto hide = [&] {
        app.camera().setPrivacyModeChecked(true);
        // Each isBlack() empties the counters, so during() judges the pictures from the last try
        // on.
        EXPECT_TRUE(eventually([&] { return isBlack(); }));
    };
    during("privacy mode", hide);
    during(
        "loss of the hidden camera, and start of the program",
        [&] {
            unplug(kOwn);
            // The other camera is still there, but kBlack demands that nobody turns to it by
            // himself: the user has hidden, and not just one camera.
            EXPECT_TRUE(eventually([&] { return app->cameras.cameraSize() == 1; }));
            app.restart();
        },
        kBlack);
    during(
        "another call, which another service serves",
        [&] {
            call.reset();
            killService();
            call.emplace(app.pc());
        },
        kBlack);
    during(
        "return of the hidden camera",
        [&] {
            plug(kOwn);
            // The camera really delivers pictures again by now, so black ones are due to privacy
            // mode and not to a missing camera.
            EXPECT_TRUE(eventually([&] { return app.state(kOwn)["streaming"].toBool(); }));
            goOnFor(1);
        },
        kBlack);
    during(
        "end of privacy mode",
        [&] {
            app.click("PrivacyPlaceholder/Leave privacy mode");
            EXPECT_TRUE(othersSee(kOwn));
        },
        kNoCamera);
    during("privacy mode again", hide);
    during(
        "choice of the other camera",
        [&] {
            unplug(kOwn);
            EXPECT_TRUE(eventually([&] { return app->cameras.cameraSize() == 1; }));
            // The user's choice of another camera shows him again, as leaving privacy mode does.
            use(kOther);
            EXPECT_TRUE(othersSee(kOther));
        },
        kCameraOpens);
}

}  // namespace
