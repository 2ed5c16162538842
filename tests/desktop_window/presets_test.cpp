/*
 * Saves, uses, edits and loses presets on a simulated camera, and checks what the program marks as
 * in use against what the camera received. Commands given with app.set change the camera behind
 * the program's back, slow it down or make it refuse, while unit, number and writes read its side.
 * Using a preset takes several stages: position first, then the curve, then the filter, well after
 * the selection is marked. Many tests therefore step in between two stages, and waitForSeries or
 * eventually separates what was sent before from what a test is about.
 */
#include <QElapsedTimer>
#include <QFile>
#include <QSet>
#include <QSignalSpy>

#include "desktop/camera/device/camera_monitor.h"
#include "desktop/camera/motion/video_modes.h"
#include "desktop/camera/presets/camera_presets.h"
#include "desktop/camera/presets/preset_positions.h"
#include "desktop/camera/preview_situation.h"
#include "desktop/camera/settings/camera_settings.h"
#include "desktop/camera_controls/curve/curve_file.h"
#include "desktop/camera_controls/curve/sampling.h"
#include "desktop/common/path_helper.h"
#include "desktop_window/controls_fixture.h"

using namespace Webcam;

namespace {

// A straight line from (0, 1) to (1, 0) would pass 0.5 in the middle; 0.25 bends it, so this curve
// can be told from an unbent one.
const CurvePoints kLifted{{0, 1}, {0.5, 0.25}, {1, 0}};

/// Saves preset 0 with all that comes back late, and leaves the camera as it was.
void addElaboratePreset(ControlledProgram& app) {
    CameraControls& controls = app->controls;
    app.set("pan=20");
    app.set("zoom=200");
    controls.curve().ApplyExposureCurve(kLifted);
    controls.picture().filters().useFilter(5);
    app.addPreset();
    // Undone after saving, so that filter 5, the curve, yaw 200 (pan 20 in tenths) and zoom 200
    // can later come from nowhere but the preset.
    controls.picture().filters().useFilter(0);
    controls.curve().resetControlPoint();
    app.set("pan=0");
    app.set("zoom=100");
}

// A picture that can't be read gives an empty array. Two missing pictures would compare as equal,
// so tests that compare pictures also need to know that one of them isn't empty.
QByteArray pictureOf(const PresetSceneInfo& preset) {
    QFile file(preset.thumbnail);
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

}  // namespace

TEST(Presets, AreTenWithTheirOwnPicturesAlsoAfterARestart) {
    ControlledProgram app;
    ASSERT_TRUE(eventually([&] { return app->previewer.state() == PreviewState::Previewing; }));
    for (int place = 0; place < 10; ++place) {
        app.set("pan=" + std::to_string(place * 15));
        // The spy starts after the camera was told to turn, and three new frames must pass, so
        // that the picture saved shows this pan and not the one before.
        QSignalSpy frames(&app->previewer, &CameraPreviewer::updateVideoFrame);
        ASSERT_TRUE(eventually([&] { return frames.size() >= 3; }));
        app.click("addPreset");
        // The next turn has to wait until this preset is stored, or its position could be read
        // from a camera already moving on.
        ASSERT_TRUE(eventually([&] { return app->controls.presets().itemById(place).valid; }));
    }
    app.click("addPreset");
    EXPECT_TRUE(app.shows("There is no room for another preset. Delete one first."));

    app.restart();
    const PresetSceneManager& presets = app->controls.presets();
    ASSERT_EQ(presets.presetSceneCount(), 10);
    QSet<QByteArray> pictures;
    for (int id = 0; id < 10; ++id) {
        // The camera is told degrees and the preset holds tenths: place 3 was saved at pan 45 and
        // has yaw 450.
        EXPECT_EQ(presets.itemById(id).ptz_info.yaw, id * 150);
        pictures.insert(pictureOf(presets.itemById(id)));
    }
    EXPECT_EQ(pictures.size(), 10);
    // One missing picture would still count as a distinct entry of the set, so the size of 10
    // alone doesn't prove that they all exist.
    EXPECT_FALSE(pictures.contains(QByteArray()));
    EXPECT_LT(app.item("preset9").x(), app.item("preset8").x()) << "the newest comes first";

    // The path is taken before clear(), which removes the preset that holds it.
    const QFileInfo picture(presets.itemById(0).thumbnail);
    app.camera().presets().clear();
    EXPECT_TRUE(picture.dir().isEmpty()) << "they show the user";
}

TEST(Presets, BringBackPositionThenCurveThenFilter) {
    ControlledProgram app;
    addElaboratePreset(app);
    EXPECT_EQ(app->controls.presets().getSelectId(), PresetList::kNone);

    QElapsedTimer sinceUse;
    // Started before the click, so that the lower bounds count from the earliest moment of use:
    // the curve may not arrive before 1100 ms, nor the filter before 2500 ms.
    sinceUse.start();
    app.click("preset0/Thumbnail");
    EXPECT_TRUE(eventually([&] { return app.number("yaw") == 200 && app.number("zoom") == 200; }));
    EXPECT_TRUE(eventually([&] { return curve_file::read(app.camera().serialNum()) == kLifted; }));
    EXPECT_GE(sinceUse.elapsed(), 1100);
    EXPECT_TRUE(eventually([&] { return app.unit("B22") == "05"; }));
    EXPECT_GE(sinceUse.elapsed(), 2500);
    EXPECT_EQ(app->controls.presets().getSelectId(), 0);

    // The camera changes its mode without the program's doing, so what it shows is no longer the
    // preset.
    app.set("mode=5");
    EXPECT_TRUE(eventually([&] { return app->controls.presets().getSelectId() == PresetList::kNone; }));
}

TEST(Presets, AreWholeAlsoWithASlowCameraThatRefusesForAMoment) {
    ControlledProgram app;
    const auto isIn = [&](VideoMode mode) {
        return eventually([&] { return app.camera().modes().mode() == mode; });
    };
    constexpr int kFocusOnMiddle = 2;
    app.set("mode=7");
    ASSERT_TRUE(isIn(VideoMode::AutoFraming));
    // The sound direction is chosen once auto framing is reached, so that the preset holds both.
    // Both are put back before it is used, and "02" in B31 then proves that the preset brought the
    // direction.
    app.camera().setAudioDirectionMode(kFocusOnMiddle);
    addElaboratePreset(app);
    app.camera().setAudioDirectionMode(0);
    app.set("mode=0");
    ASSERT_TRUE(isIn(VideoMode::Normal));

    // Slowed down after saving, so that the delays affect the use of the preset and not its
    // making.
    app.set("delay=50");
    app.set("settling=500");
    PresetSceneManager& presets = app->controls.presets();
    QSignalSpy incomplete(&presets, &PresetSceneManager::incomplete);
    app.click("preset0/Thumbnail");
    EXPECT_TRUE(eventually([&] { return app.unit("B22") == "05"; }));
    EXPECT_TRUE(isIn(VideoMode::AutoFraming));
    // Read without waiting: the filter comes last, so by now the position must be there and must
    // have survived the switch to auto framing.
    EXPECT_EQ(std::pair(app.number("yaw"), app.number("zoom")), std::pair(200, 200));
    EXPECT_TRUE(eventually([&] { return app.unit("B31") == "02"; }));
    EXPECT_EQ(curve_file::read(app.camera().serialNum()), kLifted);
    EXPECT_TRUE(incomplete.isEmpty());
    EXPECT_EQ(presets.getSelectId(), 0);

    app.camera().setAudioDirectionMode(0);
    // The direction's own write has to be through before writes are refused; otherwise the failure
    // would hit it instead of the preset's.
    app.camera().monitor().waitForSeries();
    app.set("fail.B31=1");
    app.set("fail.B22=1");
    presets.use(0);
    EXPECT_TRUE(
        app.shows("The camera didn't answer, so the preset isn't complete. Missing: Sound pickup, Filters"));
    EXPECT_EQ(app.camera().audioDirectionMode(), 0) << "the views show what the camera has";
}

TEST(Presets, HaveTheirTurnAlsoWhenTheyAreClickedWhileTheCameraIsBusyWithAnother) {
    ControlledProgram app;
    addElaboratePreset(app);
    const int next = app.addPreset();
    app.click("preset0/Thumbnail");
    ASSERT_EQ(app->controls.presets().getSelectId(), 0);
    // Preset 0 is marked as selected at once, while its stages are still running, so this click
    // falls into its turn. It must be kept and carried out, not dropped.
    app.click("preset1/Thumbnail");
    EXPECT_TRUE(eventually([&] { return app->controls.presets().getSelectId() == next; }));
}

TEST(Presets, AreNotChosenAgainByADoubleClickNorByTheirNames) {
    ControlledProgram app;
    addElaboratePreset(app);
    app.addPreset();
    const PresetSceneManager& presets = app->controls.presets();
    app.click("preset0/Thumbnail");
    // The second click comes while the first is being carried out. If it were queued, the preset
    // would be marked again after resetPTZ has cleared the selection, which is why the selection
    // is checked once more when the tile is enabled again.
    app.click("preset0/Thumbnail");
    app.click("preset1/name");
    const QQuickItem& tile = app.item("preset0");
    ASSERT_FALSE(tile.isEnabled());
    app->controls.ptz().resetPTZ();
    ASSERT_EQ(presets.getSelectId(), PresetList::kNone);
    ASSERT_TRUE(eventually([&] { return tile.isEnabled(); }));
    EXPECT_EQ(presets.getSelectId(), PresetList::kNone);
}

TEST(Presets, FollowEachOtherOnACameraThatTakesLongerThanAFilterWaits) {
    ControlledProgram app;
    addElaboratePreset(app);
    app->controls.picture().filters().useFilter(3);
    const int next = app.addPreset();
    app->controls.picture().filters().useFilter(0);
    PresetSceneManager& presets = app->controls.presets();
    presets.use(0);
    ASSERT_TRUE(eventually([&] { return !presets.applying(); }));
    // applying() ends when the camera has arrived, with the filter of preset 0 still waiting. The
    // second preset now travels so slowly that this wait runs out on its way.
    app.set("delay=500");
    presets.use(next);
    ASSERT_TRUE(eventually([&] { return !presets.applying(); }));
    QElapsedTimer sinceArrival;
    // Counted from the second arrival: filter 3 needs its own full wait from here. Had it gone out
    // on the timer left from preset 0, it would come much sooner than 2400 ms.
    sinceArrival.start();
    app.set("delay=0");
    EXPECT_TRUE(eventually([&] { return app.unit("B22") == "03"; }));
    EXPECT_GE(sinceArrival.elapsed(), 2400) << "it was sent in the first preset's turn";
}

TEST(Presets, AreBothSavedWhileThoseOfTheCameraAreRead) {
    ControlledProgram app;
    app.set("delay=50");
    PresetSceneManager& presets = app->controls.presets();
    QSignalSpy loaded(&app.camera(), &CameraKorva::presetSceneInfosChanged);
    app.camera().presets().follow();
    // The first preset is added while the camera's list is still being read, the second as soon as
    // the list is reported. Neither may be overwritten by the list or take the other's place, so
    // ids 0 and 1 both become valid.
    presets.add();
    ASSERT_TRUE(eventually([&] { return !loaded.isEmpty(); }));
    presets.add();
    EXPECT_TRUE(eventually([&] { return presets.itemById(0).valid && presets.itemById(1).valid; }));
}

TEST(Presets, AreLeftForWhatTheUserChangesWhileTheCameraIsOnItsWay) {
    ControlledProgram app;
    PresetSceneManager& presets = app->controls.presets();
    const int id = app.addPreset();
    app.set("delay=50");
    // Starts from a quiet camera with nothing selected, uses the preset and makes the change at
    // once. applying() must still be true afterwards, which shows that the change fell within the
    // journey and not after it.
    const auto isLeftFor = [&](const std::function<void()>& change) {
        app.camera().monitor().waitForSeries();
        presets.setCurItem(PresetList::kNone);
        presets.use(id);
        change();
        EXPECT_TRUE(presets.applying());
        return eventually([&] { return presets.getSelectId() == PresetList::kNone; });
    };
    EXPECT_TRUE(isLeftFor([&] { app->controls.ptz().addPanTilt(1, 0); }));
    EXPECT_TRUE(isLeftFor([&] { app->controls.ptz().setZoom(2); }));
    EXPECT_TRUE(isLeftFor([&] { app.camera().settings().set(CameraSetting::Brightness, 0.8); }));
    EXPECT_TRUE(isLeftFor([&] { app->virtualCamera.setBlurredMode(0); }));
    EXPECT_TRUE(isLeftFor([&] { app.camera().whiteBoardClicked(CameraKorva::App); }));
    app.camera().monitor().waitForSeries();
    // The whiteboard click was the last change, so its mode has to stand after everything queued
    // is sent; the preset's mode must not replace it.
    EXPECT_EQ(app.number("mode"), 4);
}

TEST(Presets, GiveANewVirtualCameraTheirEffectsAndLeaveTheCameraAlone) {
    ControlledProgram app;
    VirtualCameraZeruzezera& effects = app->virtualCamera;
    VirtualCamInstallZeruzezera& installation = effects.virtualCamInstallZeruzezera();
    ASSERT_TRUE(eventually([&] { return effects.hasVirtualCamera() && app->previewer.previewing(); }));
    app.scrollTo("blurTile", "Effects");
    app.click("blurTile");
    ASSERT_TRUE(eventually([&] { return effects.isBlurred(); }));
    const int id = app.addPreset();
    // Effects are switched off again after saving, so a blur seen later can only come from the
    // preset.
    effects.backgroundReplace(false, 0, {});
    ASSERT_FALSE(effects.isBlurred());

    installation.setHasVirtualCamera(false);
    app->controls.presets().use(id);
    // The preset's own mode writes must be sent before they are counted, or they would look like
    // writes caused by the new virtual camera.
    app.camera().monitor().waitForSeries();
    const qsizetype modesSent = app.writes("A2").size();
    // The flag is set before the signal, so that whoever reacts to the signal already finds the
    // virtual camera there.
    installation.setHasVirtualCamera(true);
    emit installation.virtualCameraInstallStatus();
    EXPECT_TRUE(eventually([&] { return effects.isBlurred(); }));
    app.camera().monitor().waitForSeries();
    EXPECT_EQ(app.writes("A2").size(), modesSent);
    EXPECT_EQ(app->controls.presets().getSelectId(), id);
}

TEST(Presets, AreUsedWholeOrNotAtAll) {
    ControlledProgram app;
    app.set("mode=6");
    ASSERT_TRUE(eventually([&] { return app.camera().deskViewMode(); }));
    app.addPreset();
    app.set("mode=0");
    PresetSceneManager& presets = app->controls.presets();
    // Saving marked the preset as in use; that mark must be gone first, or the same check after
    // the refused click would prove nothing.
    ASSERT_TRUE(eventually([&] { return presets.getSelectId() == PresetList::kNone; }));

    // A vertical picture rules out desk view. The preset must then be refused before any part is
    // applied, so neither a selection nor presetApplied may follow.
    app.camera().preview() = {.previewing = true, .vertical = true};
    const QSignalSpy applied(&presets, &PresetSceneManager::presetApplied);
    app.click("preset0/Thumbnail");
    EXPECT_TRUE(app.shows("Desk view needs a landscape picture and a camera that stands upright"));
    EXPECT_EQ(presets.getSelectId(), PresetList::kNone);
    EXPECT_TRUE(applied.isEmpty());
}

TEST(Presets, AreNotSavedOfTheSmartWhiteboard) {
    ControlledProgram app;
    app.camera().setVideoModeToCamera(VideoMode::SmartWhiteBoard);
    ASSERT_TRUE(eventually([&] { return app.camera().smartWhiteMode(); }));
    // The refusal has to leave nothing behind: a message is shown and the count stays at 0.
    app.click("addPreset");
    EXPECT_TRUE(app.shows("Leave the smart whiteboard to save a preset"));
    EXPECT_EQ(app->controls.presets().presetSceneCount(), 0);
}

TEST(Presets, LeaveAnotherCameraAloneThatIsChosenMeanwhile) {
    ControlledProgram app({"--camera", "4c06:A", "--camera", "4c06:B"});
    addElaboratePreset(app);
    app->controls.presets().use(0);
    app->cameras.setCameraIdx(1);
    // Counted after the switch, so that curves sent to the second camera by the switch itself
    // don't matter.
    const qsizetype curvesSent = app.writes("A16", 1).size();
    // Longer than the 2500 ms after which a filter may be sent, so the curve and the filter of the
    // first camera's preset would have gone out by now if they were still pending.
    QTest::qWait(2800);
    EXPECT_EQ(app.writes("A16", 1).size(), curvesSent);
    EXPECT_EQ(app.unit("B22", 1), "00");
    EXPECT_EQ(curve_file::read("B"), kNeutralCurve);
}

TEST(Presets, AreNoLongerMarkedOnACameraThatWentBeforeItHadThemWhole) {
    ControlledProgram app;
    addElaboratePreset(app);
    PresetSceneManager& presets = app->controls.presets();
    presets.use(0);
    // C27 holds the number of the preset in use, with ff for none. Unplugging right after it turns
    // 00 leaves the curve and filter unsent, so the preset isn't whole.
    ASSERT_TRUE(eventually([&] { return app.unit("C27") == "00"; }));
    Camsim::tell({"unplug", app.serial()});
    ASSERT_TRUE(eventually([&] { return !app->cameras.camera(); }));
    Camsim::tell({"plug", app.serial()});
    ASSERT_TRUE(eventually([&] { return app->cameras.camera(); }));
    EXPECT_EQ(presets.getSelectId(), PresetList::kNone);
    EXPECT_TRUE(eventually([&] { return app.unit("C27") == "ff"; })) << "nor does the camera think so";
}

TEST(Presets, CanBeUsedAgainAfterARestartOfAProgramWhoseCameraKeepsNone) {
    ControlledProgram app({"--camera", "4c04::v3.2.6.8_build0"});
    app.set("pan=20");
    app.addPreset();
    // The camera is turned away as part of the restart, so yaw 200 can only come from using the
    // preset that the program kept itself.
    app.restart([&] { app.set("pan=0"); });
    app.click("preset0/Thumbnail");
    EXPECT_TRUE(eventually([&] { return app.number("yaw") == 200; }));
}

TEST(Presets, AreLeftWhenTheCameraTellsThatItUsesNone) {
    ControlledProgram app;
    const PresetSceneManager& presets = app->controls.presets();
    app.addPreset();
    app.set("C27=ff");  // As when somebody taps it, and it turns home.
    EXPECT_TRUE(eventually([&] { return presets.getSelectId() == PresetList::kNone; }));

    app.camera().setPrivacyModeChecked(true);
    // Both spies start after the switch to privacy mode is through, so that its own signals aren't
    // counted.
    app.camera().monitor().waitForSeries();
    const QSignalSpy asked(&app.camera(), &CameraKorva::popupPrivacyConfirmation);
    const QSignalSpy told(&app.camera().presets(), &CameraPresets::currentPresetChanged);
    app.camera().presets().followCurrent();
    // The answer must have arrived before the absence of a question means anything.
    EXPECT_TRUE(eventually([&] { return !told.isEmpty(); }));
    EXPECT_TRUE(asked.isEmpty()) << "the user would be asked to leave privacy mode";
}

TEST(Presets, AreRenamedMadeDefaultAndDeletedByTheirMenu) {
    ControlledProgram app;
    // Hovering the menu button is enough to open the menu; the thumbnail is hovered first, as a
    // pointer would reach it.
    const auto choose = [&](const QString& entry) {
        app.hover("preset0/Thumbnail");
        app.hover("preset0/menu");
        app.click("PresetMenu/" + entry);
    };
    app.set("pan=30");
    app.addPreset();
    app.set("pan=0");
    app.addPreset();

    app.hover("preset0/Thumbnail");
    app.hover("preset0/menu");
    ASSERT_TRUE(app.shows("PresetMenu"));
    app.press(Qt::Key_Escape);
    EXPECT_TRUE(app.hides("PresetMenu"));
    app.hover("preset1/Thumbnail");
    // Focus is given as by the Tab key, to take the keyboard's way into the menu: Space opens it,
    // two Tabs and a Space choose the entry for renaming.
    app.item("preset1/menu").forceActiveFocus(Qt::TabFocusReason);
    app.press(Qt::Key_Space);
    ASSERT_TRUE(app.shows("PresetMenu"));
    for (const Qt::Key key : {Qt::Key_Tab, Qt::Key_Tab, Qt::Key_Space})
        app.press(key);
    app.type("by keyboard\r");
    EXPECT_EQ(app->controls.presets().name(1), "by keyboard");
    choose("Rename");
    // Path parts and markup have to come back exactly as typed, neither interpreted nor stripped.
    app.type("../<b>desk\r");
    EXPECT_EQ(app->controls.presets().name(0), "../<b>desk");
    choose("Make default");
    EXPECT_EQ(app.item("PreviewNotices/Notice").property("colorIcon"), app.evaluate("KorUI.success"));
    // The newest preset comes first, so preset 0 stood behind preset 1 until it became the
    // default.
    EXPECT_EQ(app.item("preset0").x(), 0);
    app.set("flag15=1");
    EXPECT_TRUE(eventually([&] { return app.number("yaw") == 300; })) << "a camera that wakes goes there";

    // 200 characters of three bytes each make 600 bytes in UTF-8, and the name must survive the
    // restart uncut.
    const QString longName(200, u'桌');
    app->controls.presets().rename(1, longName);
    // The long name must have reached the camera before writes of names are refused, because it is
    // what the failed renames fall back to.
    app.camera().monitor().waitForSeries();
    app.set("fail.C28=1");
    app->controls.presets().rename(1, "refused");
    // Two renames are refused in a row. The name must return to the last one stored, not to
    // "refused", which was merely shown before the second.
    app->controls.presets().rename(1, "refused too");
    EXPECT_TRUE(app.shows("The camera didn't answer, so the preset wasn't saved"));
    EXPECT_EQ(app->controls.presets().name(1), longName);
    app.set("fail.C28=0");
    app.restart();
    EXPECT_EQ(app->controls.presets().name(1), longName);

    choose("Delete");
    EXPECT_EQ(app.item("DeleteQuestion/Delete").property("bgColor"), app.evaluate("KorUI.error"));
    app.click("DeleteQuestion/Delete");
    EXPECT_TRUE(app.hides("preset0"));
    EXPECT_EQ(app->controls.presets().presetSceneCount(), 1);
}

TEST(Presets, KeepTheirMenuFromAPointerThatOnlyPassesBy) {
    ControlledProgram app;
    app.addPreset();
    app.hover("preset0/Thumbnail");
    const QPoint start = app.item("preset0/menu").mapToScene({4, 11}).toPoint();
    // On a busy machine the pointer may rest all the same.
    EXPECT_TRUE(eventually([&] {
        // Twelve steps of one pixel, 25 ms apart, keep the pointer on the button for about 300 ms
        // without letting it rest. Afterwards it leaves and the menu must be hidden, so that a
        // repeated attempt starts afresh.
        for (int step = 0; step < 12; ++step) {
            QTest::mouseMove(&app.window(), start + QPoint(step, 0));
            QTest::qWait(25);
        }
        const bool opened = app.find("PresetMenu") != nullptr;
        QTest::mouseMove(&app.window(), {400, 300});
        return !opened && app.hides("PresetMenu");
    }));
}

TEST(Presets, StayAsTheyAreWhenTheCameraDoesNotTellWhereItLooks) {
    ControlledProgram app;
    app.addPreset();
    const PresetSceneInfo before = app->controls.presets().itemById(0);
    app.set("pan=30");
    app.set("fail.A2=1");
    app->controls.presets().update(0);
    app->controls.presets().add();
    EXPECT_TRUE(app.shows("The camera didn't answer, so the preset wasn't saved"));
    // The whole list is compared, so it shows at once that update() changed nothing in preset 0
    // and that add() left no half-made second preset.
    EXPECT_TRUE(eventually([&] { return app->controls.presets().presets() == std::vector{before}; }));
}

TEST(Presets, CeaseToBeInUseWhenTheCameraZoomsItself) {
    ControlledProgram app;
    app.set("flag15=1");
    QSignalSpy reports(&app.camera(), &CameraKorva::videoAuxdataChanged);
    // Reports must already be coming in when the preset is saved, so that the zoom to 150 is
    // noticed through them as a departure from the preset.
    ASSERT_TRUE(eventually([&] { return reports.size() >= 2; }));
    app.addPreset();
    app.set("zoom=150");
    EXPECT_TRUE(eventually([&] { return app->controls.presets().getSelectId() == PresetList::kNone; }));
}

TEST(Presets, OfAnOldFileAreInTheCameraBeforeTheirFirstUse) {
    ControlledProgram app;
    PresetSceneManager& presets = app->controls.presets();
    const QString serial = app.camera().serialNum();
    // Lays out what an older installation left: the curve under the camera's display name, and
    // presets in the PTZ file. The newer preset file is removed, so they have to be taken from the
    // old one.
    curve_file::write(app.camera().displayName(), kLifted);
    QFile::remove(PathHelper::GetPresetScenseConfigFile(serial));
    QFile old(PathHelper::GetPTZConfigFile(serial));
    ASSERT_TRUE(old.open(QIODevice::WriteOnly));
    // The keys end in a space, which belongs to the old format. The ids 0 and 3 leave a gap; on
    // reading they are closed up, so "Desk" becomes preset 1.
    old.write(R"({"ptz_info": [{"id ": 0, "name ": "Door", "yaw ": 100, "pitch ": 0, "zoom ": 100},
                               {"id ": 3, "name ": "Desk", "yaw ": 200, "pitch ": 0, "zoom ": 100}]})");
    old.close();
    app.set("delay=50");
    Camsim::tell({"unplug", app.serial()});
    ASSERT_TRUE(eventually([&] { return !app->cameras.camera(); }));
    // Uses the preset from within cameraChanged, while the slow camera can hardly have received
    // the old presets yet. C27 at 01 then shows that it was stored there before it was used.
    QObject::connect(&app->cameras, &CameraZeruzezera::cameraChanged, &presets, [&] { presets.use(1); });
    Camsim::tell({"plug", app.serial()});
    ASSERT_TRUE(eventually([&] { return app->cameras.camera(); }));
    EXPECT_EQ(presets.itemById(1).name, "Desk");
    EXPECT_EQ(presets.itemById(1).image_info.exposure_curve, kLifted)
        << "it was still under the camera's name";
    EXPECT_TRUE(eventually([&] { return app.number("yaw") == 200 && app.unit("C27") == "01"; }));
    EXPECT_EQ(presets.getSelectId(), 1);
    app.restart();
    EXPECT_EQ(app->controls.presets().itemById(1).ptz_info.firmware_preset_id, 1);
    EXPECT_EQ(app->controls.presets().getSelectId(), 1);
}

TEST(Presets, ThatAreChangedInTheCameraItselfBecomeAsThingsAreNow) {
    ControlledProgram app;
    PresetSceneManager& presets = app->controls.presets();
    ASSERT_TRUE(eventually([&] { return app->previewer.state() == PreviewState::Previewing; }));
    const int other = app.addPreset();
    const int inUse = app.addPreset();
    const QByteArray pictures[] = {pictureOf(presets.itemById(other)), pictureOf(presets.itemById(inUse))};

    app->controls.curve().ApplyExposureCurve(kLifted);
    app.set("scene=green");
    QSignalSpy frames(&app->previewer, &CameraPreviewer::updateVideoFrame);
    ASSERT_TRUE(eventually([&] { return frames.size() >= 3; }));
    // Stored and selected past PresetSceneManager, as if done on the camera itself. The program
    // learns of it through follow(), and only the preset in use may take over the present curve
    // and picture.
    EXPECT_TRUE(app.camera().positions().storeInCamera(inUse, "Renamed", {.yaw = 70}));
    EXPECT_TRUE(app.camera().link().vendor->SetCurrentPresetId(inUse));
    app.camera().presets().follow();
    ASSERT_TRUE(eventually([&] { return presets.itemById(inUse).name == "Renamed"; }));
    EXPECT_EQ(presets.itemById(inUse).ptz_info.yaw, 70);
    EXPECT_EQ(presets.itemById(inUse).image_info.exposure_curve, kLifted);
    EXPECT_FALSE(pictureOf(presets.itemById(inUse)) == pictures[1]);
    EXPECT_EQ(presets.itemById(other).image_info.exposure_curve, kNeutralCurve);
    EXPECT_TRUE(pictureOf(presets.itemById(other)) == pictures[0]);
}

TEST(Presets, StayAsTheyAreWhenOthersAreChangedInTheCameraOnItsWayToThem) {
    ControlledProgram app;
    addElaboratePreset(app);
    app->controls.presets().use(0);
    // The list is read again while the preset is on its way and filter 0 is still in force. The
    // preset must not take over that passing state: filter 5 has to be sent and also stay saved.
    app.camera().presets().follow();
    EXPECT_TRUE(eventually([&] { return app.unit("B22") == "05"; }));
    EXPECT_EQ(app->controls.presets().itemById(0).image_filter_mode, 5);
}

TEST(Presets, SavedWithoutAPreviewGetTheirPictureAsSoonAsThereIsOne) {
    ControlledProgram app;
    PresetSceneManager& presets = app->controls.presets();
    ASSERT_TRUE(eventually([&] { return app->previewer.state() == PreviewState::Previewing; }));
    app->previewer.closePreviewByUser();  // There is none either while the window is closed.
    ASSERT_TRUE(eventually([&] { return app->previewer.state() != PreviewState::Previewing; }));
    const int first = app.addPreset();
    const int second = app.addPreset();
    EXPECT_EQ(presets.itemById(second).thumbnail, kNoThumbnail);

    app->previewer.openPreviewByUser();
    // Preset 1 was saved last and is still in use, so the new preview shows its view. Preset 0 has
    // to wait until it is used itself.
    EXPECT_TRUE(eventually([&] { return !pictureOf(presets.itemById(second)).isEmpty(); }));
    EXPECT_EQ(presets.itemById(first).thumbnail, kNoThumbnail) << "the camera may have turned since";
    presets.use(first);
    EXPECT_TRUE(eventually([&] { return !pictureOf(presets.itemById(first)).isEmpty(); }));
}

TEST(Presets, GetNoPictureOfAnotherCamera) {
    ControlledProgram app({"--camera", "4c06:A", "--camera", "4c06:B"});
    const auto previewing = [&] { return app->previewer.state() == PreviewState::Previewing; };
    ASSERT_TRUE(eventually(previewing));
    app.addPreset();
    app->controls.presets().setCurItem(PresetList::kNone);
    app->controls.presets().use(0);
    // Held by reference before the switch, because app.camera() means the second camera
    // afterwards.
    CameraPresets& ofFirst = app.camera().presets();
    const QByteArray own = pictureOf(app->controls.presets().itemById(0));

    // The second camera looks elsewhere, so a picture wrongly taken from its preview would differ
    // from the first one's own.
    app.set("pan=90", 1);
    app->cameras.setCameraIdx(1);
    ASSERT_TRUE(eventually(previewing));
    QSignalSpy loaded(&ofFirst, &CameraPresets::presetSceneInfosChanged);
    ofFirst.follow();  // As when its presets were changed on the camera itself.
    ASSERT_TRUE(eventually([&] { return !loaded.isEmpty(); }));
    app->cameras.setCameraIdx(0);
    // Without this check, two missing pictures would pass as equal.
    EXPECT_FALSE(own.isEmpty());
    EXPECT_TRUE(pictureOf(app->controls.presets().itemById(0)) == own);
}

TEST(Presets, BringNoFilterOrCurveWhenTheUserHasChosenAnotherOrResetTheCamera) {
    ControlledProgram app;
    addElaboratePreset(app);
    PresetSceneManager& presets = app->controls.presets();
    // Runs the action after the camera has arrived, while curve and filter still wait, then lets
    // more than the filter's 2500 ms pass and returns what the camera has.
    const auto filterAfter = [&](const std::function<void()>& action) {
        presets.use(0);
        EXPECT_TRUE(eventually([&] { return !presets.applying(); }));
        action();
        QTest::qWait(2800);
        app.camera().monitor().waitForSeries();
        return app.unit("B22");
    };
    EXPECT_EQ(filterAfter([&] {
                  app->controls.picture().filters().useFilter(3);
                  app->controls.curve().resetControlPoint();
              }),
              "03");
    EXPECT_EQ(presets.getSelectId(), PresetList::kNone);
    EXPECT_EQ(curve_file::read(app.camera().serialNum()), kNeutralCurve);
    // Filter 3 is left from the run before. The preset is used again but its filter is called off
    // by clear(), so 03 stays and 05 never arrives.
    EXPECT_EQ(filterAfter([&] { app.camera().presets().clear(); }), "03");
}

TEST(Presets, StayInUseWhenTheCameraTellsOfOneThatItHadBefore) {
    ControlledProgram app;
    PresetSceneManager& presets = app->controls.presets();
    const int before = app.addPreset();
    const int chosen = app.addPreset();
    presets.setCurItem(PresetList::kNone);
    app.camera().monitor().waitForSeries();
    // Set directly at the camera, so that the program doesn't know of it until followCurrent()
    // asks.
    ASSERT_TRUE(app.camera().link().vendor->SetCurrentPresetId(before));

    const QSignalSpy inUse(&presets, &PresetSceneManager::curItemChanged);
    app.camera().presets().followCurrent();
    // The user's choice is made before the camera's answer about the older preset is handled. That
    // answer is out of date and must not change the selection even briefly, hence exactly one
    // curItemChanged.
    presets.use(chosen);
    app.camera().monitor().waitForSeries();
    EXPECT_EQ(presets.getSelectId(), chosen);
    EXPECT_EQ(inUse.size(), 1) << "its effects would show for a moment";
}

TEST(Presets, AreThereAlsoWhenAnotherCameraWasChosenBeforeTheyWereSaved) {
    ControlledProgram app({"--camera", "4c06:A", "--camera", "4c06:B"});
    const PresetSceneManager& presets = app->controls.presets();
    app.set("delay=50");
    app->controls.presets().add();
    // The switch comes while the slow camera is still saving. The second camera must show no
    // presets, and the save must finish for the first, so that the preset is there on return.
    app->cameras.setCameraIdx(1);
    EXPECT_EQ(presets.presetSceneCount(), 0);
    app->cameras.setCameraIdx(0);
    EXPECT_TRUE(eventually([&] { return presets.itemById(0).valid; }));
}
