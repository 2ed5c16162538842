#include "desktop/virtual_camera/backgrounds/builtin_backgrounds.h"
#include "product/memory_diary.h"
#include "product/user.h"
#include "support/video_call.h"
#include "support/watched_call.h"

using namespace Webcam;

namespace {

/// A user in a call, who has chosen that nobody sees his room.
class WhatOthersSee : public testing::Test {
protected:
    void SetUp() override {
        ASSERT_TRUE(eventually([&] { return effects().hasVirtualCamera() && app->previewer.previewing(); }));
        user.savePreset();
        ASSERT_TRUE(eventually([&] { return app->controls.presets().itemById(0).valid; }));
        call.emplace(app.pc());
        ASSERT_TRUE(eventually([&] { return call->soFar().bare > 0; })) << "the measure knows the bare room";
        app.scrollTo("blurTile", "Effects");
        app.click("blurTile");
        ASSERT_TRUE(eventually([&] { return hidden(); }));
    }
    void TearDown() override {
        call.reset();
        endPreview(app);
    }

    /// Whether the next pictures hide the room.
    bool hidden() {
        std::ignore = call->take();
        return eventually([&] { return call->soFar().all >= 10; }) && call->take().bare == 0;
    }

    /// Does it, and looks at all pictures from its start until it has had its effect.
    void during(const std::string& deed, const std::function<void()>& act) {
        call->name(deed);
        const auto start = std::chrono::steady_clock::now();
        try {
            act();
        } catch (const std::runtime_error& obstacle) {
            ADD_FAILURE() << deed << ": " << obstacle.what();
        }
        EXPECT_TRUE(getsPictures(&WatchedCall::Pictures::all, afterwards)) << deed;
        const WatchedCall::Pictures seen = call->take();
        EXPECT_EQ(seen.bare, 0) << deed << ": so many of " << seen.all << " pictures showed the room";
        const std::chrono::duration<double> took = std::chrono::steady_clock::now() - start;
        std::cout << deed << ": " << seen.all << " pictures, " << took.count() << " s" << std::endl;
    }

    bool getsPictures(int WatchedCall::Pictures::*kind, int number) {
        const int before = call->soFar().*kind;
        return eventually([&] { return call->soFar().*kind >= before + number; });
    }
    /// The call has the camera's picture again, after the placeholder or the last one.
    bool isLive() { return getsPictures(&WatchedCall::Pictures::fresh, 5); }

    VirtualCameraZeruzezera& effects() { return app->virtualCamera; }
    void choose(const QString& tile) {
        app.scrollTo(tile, "Effects");
        app.click(tile);
    }

    /// The user's own background, beside the built-in ones.
    QString addOwnBackground() {
        QImage picture(1280, 720, QImage::Format_RGB32);
        picture.fill(QColor(40, 60, 160));
        const QString file = QString::fromStdString(app.pc().folder() / "own.png");
        EXPECT_TRUE(picture.save(file));
        effects().appendFiles({QUrl::fromLocalFile(file)});
        return QString("background%1").arg(kBuiltinBackgrounds);
    }
    ColorPicker& picker() { return app->virtualCameraFeature.colorPicker(); }

    /// Pictures after a deed, in which its late effects show. LONG_CALL=1 makes it five seconds.
    const int afterwards = qEnvironmentVariableIsSet("LONG_CALL") ? 150 : 15;

    ControlledProgram app{{"--camera", "4c06:SN1", "--camera", "4c05:SN2"}};
    User user{app};
    std::optional<WatchedCall> call;
};

TEST_F(WhatOthersSee, IsNeverTheBareRoomWhileItIsToBeHidden) {
    during("strong blur", [&] { effects().setBlurredMode(2); });
    during("weaker blur", [&] { effects().setBlurRadiusPro(50); });
    during("picture", [&] { choose("background3"); });
    during("video", [&] { effects().backgroundReplace(true, 13, builtinBackgroundFile(13)); });
    during("own picture", [&] { choose(addOwnBackground()); });
    during("green screen", [&] {
        app.set("scene=green");
        app.scrollTo("greenScreenBox", "Effects");
        app.click("greenScreenBox");
        app.click("OpenGreenScreenCutoutPop/Turn on");
        EXPECT_TRUE(eventually([&] { return effects().chromaKeyEnabled() && !picker().picking(); }));
    });
    during("key colour by hand", [&] {
        app.click("greenScreenSettings");
        app.click("takePipette");
        EXPECT_TRUE(eventually([&] {
            const QImage shown = app->previewer.stream().latestFrame().toImage();
            return !shown.isNull() && shown.pixelColor(20, 40).green() > 130;
        })) << "the user alone sees the green screen";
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
        EXPECT_TRUE(eventually([&] { return effects().isBlurred(); }));
    });
    during("preset without effects", [&] {
        user.usePreset();
        EXPECT_TRUE(eventually([&] { return app->controls.presets().getSelectId() == 0; }));
    });

    during("pause areas", [&] {
        app.open("View");
        app.click("ptzPane/Set pause areas");
        app.click("Add an area");
        EXPECT_TRUE(app.shows("area1"));
    });
    during("sweep", [&] {
        constexpr int kFirstStop = -1370;
        app.click("Click to take a panorama");
        EXPECT_TRUE(eventually([&] { return app.number("yaw") == kFirstStop; }));
    });
    during("end of the pause areas", [&] {
        app.click("SheetTitleBar/Close");
        app.click("ptzPane/reset");
        EXPECT_TRUE(eventually([&] { return app.number("yaw") == 0; }));
    });

    app.set("settling=500");
    during("whiteboard", [&] {
        app.camera().setVideoModeToCamera(VideoMode::WhiteBoard);
        EXPECT_TRUE(eventually([&] { return effects().pauseBlurred(); }));
    });
    during("end of the whiteboard", [&] {
        app.camera().exitAllMode();
        EXPECT_TRUE(eventually([&] { return effects().isBlurred(); }));
    });
    during("desk view", [&] {
        app.camera().deskViewClicked(CameraKorva::App);
        EXPECT_TRUE(eventually([&] { return effects().pauseBlurred(); }));
    });
    during("end of the desk view", [&] {
        app.camera().exitAllMode();
        EXPECT_TRUE(eventually([&] { return effects().isBlurred(); }));
    });
    app.set("settling=0");
    during("smart whiteboard", [&] {
        app.click("whiteboardButton/modeMenu");
        app.click("whiteboardKind1");
        EXPECT_TRUE(app.shows("ScannedBoards/pin"));
    });
    during("another scan", [&] {
        app.click("rescan");
        EXPECT_TRUE(app.shows("ScannedBoards/pin"));
    });
    during("use of the board", [&] { app.click("useBoard"); });
    during("end of the smart whiteboard", [&] {
        app.click("whiteboardButton");
        EXPECT_TRUE(eventually([&] { return effects().isBlurred(); }));
    });

    during("portrait formats", [&] {
        app.camera().setVerticalModeEnabled(true);
        EXPECT_TRUE(
            eventually([&] { return app->previewer.previewing() && !app->previewer.resolutionSwitching(); }));
    });
    during("preview off", [&] { app->previewer.closePreviewByUser(); });
    during("preview on", [&] {
        app->previewer.openPreviewByUser();
        EXPECT_TRUE(eventually([&] { return app->previewer.previewing(); }));
    });
    during("virtual camera off", [&] { app->previewer.setVirtual(false); });
    during("virtual camera on", [&] { app->previewer.setVirtual(true); });
    during("another camera", [&] {
        app->cameras.setCameraIdx(1);
        EXPECT_TRUE(isLive());
    });
    during("the first camera", [&] {
        app->cameras.setCameraIdx(0);
        EXPECT_TRUE(isLive());
    });
    during("unplugging and plugging", [&] {
        Camsim::tell({"unplug", app.serial()});
        EXPECT_TRUE(eventually([&] { return app->cameras.cameraSize() == 1; }));
        Camsim::tell({"plug", app.serial()});
        EXPECT_TRUE(eventually([&] { return app->cameras.cameraSize() == 2; }));
        app->cameras.setCameraIdx(0);
        EXPECT_TRUE(isLive());
    });
    during("reset", [&] {
        app->cameras.resetCameraSettings(app->cameras.cameraIdx());
        EXPECT_TRUE(eventually([&] { return app->cameras.camera() && !app.camera().resetting(); }));
    });
    during("end of the service", [&] {
        for (const int service : processesOn(app.pc(), "VcamService"))
            kill(service, SIGKILL);
        EXPECT_TRUE(isLive());
    });
    during("end of the program", [&] { app.restart(); });
}

}  // namespace
