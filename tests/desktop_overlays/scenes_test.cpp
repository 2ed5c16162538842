/*
 * Follows overlays from an edit to the three places where it must show: the model, the scene file
 * and the commands sent to the virtual camera's service. Edits go through the controller; told()
 * then gives the commands, storedScene() the file and item() the model. Because told() empties the
 * list of commands, tests also call it just to drop those of earlier steps. The cases cover
 * changes of picture shape, camera, preview, call and preset, where the right scene must be shown
 * and the others left as they are.
 */
#include <QSignalSpy>

#include "desktop/common/path_helper.h"
#include "overlay_desk.h"
#include "support/ffmpeg_tool.h"

using namespace Webcam;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class Overlays : public OverlayDesk {
protected:
    /// The commands about overlays since the last call, without their type.
    std::vector<std::string> told() {
        std::vector<std::string> lines;
        // sent() hands over commands of other types as well, and those are dropped here for good.
        // "USE_OVERLAY off" becomes "off".
        for (const std::string& line : sent())
            if (line.starts_with("USE_OVERLAY ")) lines.push_back(line.substr(line.find(' ') + 1));
        return lines;
    }
    [[nodiscard]] QStringList namesFromTheTop() {
        QStringList names;
        const QAbstractItemModel& sorted = *overlays.sortedItemModel();
        for (int row = 0; row < sorted.rowCount(); ++row)
            names += sorted.index(row, 0).data().toString();
        return names;
    }
    /// Saves a preset, and returns its id when it is the one in use.
    int addPreset() {
        PresetSceneManager& presets = controls.presets();
        presets.add();
        const int id = presets.presets().back().id;
        // The new preset becomes the selected one with a delay.
        EXPECT_TRUE(eventually([&] { return presets.getSelectId() == id; }));
        return id;
    }
    void turnUpright() {
        cameras.setVerticalModeEnabled(true);
        // The formats for the upright picture arrive later, and an upright one can be chosen only
        // then.
        ASSERT_TRUE(eventually([&] { return previewer.formats().showRatio(); }));
        previewer.setCurFormat("1088x1920P30");
    }
};

TEST_F(Overlays, TheServiceHearsOfChangesOnlyWhileTheyAreOn) {
    previewer.setVirtual(false);
    const int logo = addPicture();
    // The virtual camera was off; adding an overlay has switched it on.
    EXPECT_TRUE(previewer.isVirtual());
    EXPECT_THAT(told(), testing::IsSupersetOf({"on", "OVERLAY_CONTENT 1", "OVERLAY_Z_INDEX 1"}));
    // The 400x200 picture gets 240x120 pixels of the 1920x1080 frame. Width and height are
    // fractions of different sides, so equal shapes don't mean equal fractions.
    EXPECT_FLOAT_EQ(item(logo).width, 240.0F / 1920);
    EXPECT_FLOAT_EQ(item(logo).height, 120.0F / 1080);
    const int text = addText();
    const int doomed = addText();
    overlays.updateOverlayVisible(logo, false);
    told();

    overlays.setEnabled(false);
    overlays.updateOverlayPosition(text, 0.25, 0.75);
    overlays.removeOverlay(doomed);
    // The move and the removal send nothing while overlays are off, yet the file below has both.
    EXPECT_THAT(told(), ElementsAre("off"));
    EXPECT_EQ(storedScene(), (OverlaySceneData{.items = {item(logo), item(text)}}));
    EXPECT_FALSE(stored().overlay_enabled);

    overlays.setEnabled(true);
    // Switching on catches up: 3 was removed in the meantime and must not stay on the picture, 1
    // is hidden, and 2 is sent with its content and font.
    EXPECT_THAT(told(), ElementsAre("on", "OVERLAY_VISIBLE 3 hidden", "OVERLAY_VISIBLE 1 hidden",
                                    "OVERLAY_CONTENT 2", "OVERLAY_FONT_INFO 2"));
    EXPECT_TRUE(stored().overlay_enabled);
}

TEST_F(Overlays, FollowThePreviewWithoutTouchingTheUsersChoice) {
    addText();
    previewer.setVirtual(false);
    EXPECT_FALSE(view.enabled());
    EXPECT_EQ(view.selectedId(), kNoOverlay);
    overlays.saveScene();
    // Overlays are off just because the virtual camera is, and that must not be stored as if the
    // user had switched them off.
    EXPECT_TRUE(storedScene().enabled) << "a service that starts next has only this file";
    EXPECT_TRUE(stored().overlay_enabled);
    previewer.setVirtual(true);
    EXPECT_TRUE(view.enabled());

    overlays.selectOverlay(1);
    previewer.setCurFormat("3840x2160P30");
    EXPECT_FALSE(view.overlayAvailable());
    EXPECT_EQ(view.selectedId(), kNoOverlay);

    // Now the user switches them off, so turning the virtual camera off and on must not bring them
    // back.
    overlays.setEnabled(false);
    previewer.setVirtual(false);
    previewer.setVirtual(true);
    EXPECT_FALSE(view.enabled());
}

TEST_F(Overlays, BelongToThePictureOfACallWhateverThePreviewIsSetTo) {
    const auto call = [](int width, int height) {
        return ServiceStatus{.running = true, .inCall = true, .picture = makeViewData(width, height, 30)};
    };
    addText();
    const QString wideScene = view.storagePath();
    previewer.setVirtual(false);
    previewer.setCurFormat("3840x2160P30");
    EXPECT_FALSE(view.enabled() || view.overlayAvailable());
    // During a call its picture decides, not the preview's: 1280x720 makes overlays available
    // although the preview is at 3840x2160 with the virtual camera off.
    hear(call(1280, 720));
    EXPECT_TRUE(view.enabled() && view.overlayAvailable()) << "what shows can be switched off";
    told();
    overlays.setEnabled(false);
    EXPECT_THAT(told(), ElementsAre("off"));
    overlays.setEnabled(true);

    // An empty status ends the call, so the preview's upright shape chooses the scene until the
    // next call.
    hear({});
    turnUpright();
    EXPECT_NE(view.storagePath(), wideScene);
    hear(call(1280, 720));
    EXPECT_EQ(view.storagePath(), wideScene) << "the call's scene is edited";
    hear(call(3840, 2160));
    EXPECT_FALSE(view.overlayAvailable());
}

TEST_F(Overlays, StayInACallThatIsOlderThanTheCamera) {
    const ServiceStatus call{.running = true, .inCall = true, .picture = makeViewData(1280, 720, 30)};
    addText();
    previewer.setVirtual(false);
    // The service's status may arrive before the camera is known or after it; both orders must end
    // the same.
    for (const bool heardFirst : {true, false}) {
        // Without a camera in any of the three, the state is that before the first camera has been
        // found.
        effects->setCamera(nullptr);
        overlays.setCamera(nullptr);
        previewer.setCamera(nullptr);
        told();
        hear(heardFirst ? call : ServiceStatus());
        EXPECT_THAT(told(), IsEmpty()) << "nobody knows yet what the camera shows";
        emit cameras.cameraChanged();
        hear(call);
        EXPECT_TRUE(view.enabled());
        // Repeated commands are fine, but an "off" or a "hidden" among them would take the overlay
        // out of the running call for a moment.
        EXPECT_THAT(told(), testing::Each(testing::AnyOf("on", "OVERLAY_CONTENT 1", "OVERLAY_FONT_INFO 1")))
            << "it shows already, and mustn't blink";
    }
}

TEST_F(Overlays, EachShapeOfThePictureHasItsScene) {
    const int logo = addPicture();
    const int text = addText();
    overlays.updateOverlayGeometry(logo, 0.2, 0.3, 0.4, 0.1, -30);
    const auto wide = storedScene().items;
    told();

    turnUpright();
    ASSERT_TRUE(view.storagePath().endsWith("_9_16.pb"));
    // The service still shows the overlays as the wide scene had them, so they are hidden until
    // they have a size for the new shape.
    EXPECT_THAT(told(), testing::IsSupersetOf({"OVERLAY_VISIBLE 1 hidden", "OVERLAY_VISIBLE 2 hidden"}));
    EXPECT_FALSE(item(logo).hasSize()) << "the picture on the screen is still wide";
    editor.setPicture({304, 540});
    EXPECT_FALSE(item(logo).hasSize()) << "the window doesn't wait for the file";
    ASSERT_TRUE(eventually([&] { return item(logo).hasSize(); }));
    // Position and rotation belong to the wide scene; the upright one starts from the middle and
    // unturned.
    EXPECT_EQ(item(logo).x, 0.5);
    EXPECT_EQ(item(logo).rotation, 0);
    // The size in pixels is carried over, not the fraction: 240 pixels are 0.125 of 1920 but 0.222
    // of 1080.
    EXPECT_FLOAT_EQ(item(logo).width, 240.0F / 1080);
    EXPECT_FLOAT_EQ(item(text).width * 1080, wide[1].width * 1920);
    overlays.removeOverlay(logo);

    editor.setPicture({960, 540});
    // 1280x720 has the same shape as 1920x1080 and so the same scene. Neither the removal nor the
    // new sizes of the upright scene have touched it.
    previewer.setCurFormat("1280x720P30");
    EXPECT_EQ(view.itemModel()->items(), wide);
    EXPECT_EQ(storedScene().items, wide);
}

TEST_F(Overlays, StayWithTheirCamera) {
    addText();
    const auto first = view.itemModel()->items();
    told();
    cameras.setCameraIdx(1);
    EXPECT_EQ(overlays.itemCount(), 0);
    // Each also passes on an empty list, so no command at all is fine, but one about a single
    // overlay is not.
    EXPECT_THAT(told(), testing::Each("off")) << "the service has forgotten those of the camera before";
    cameras.setCameraIdx(0);
    EXPECT_EQ(view.itemModel()->items(), first);
    EXPECT_TRUE(view.enabled());
}

TEST_F(Overlays, AreGoneAfterAResetOfTheirCamera) {
    addText();
    // Gives the camera a second scene, so that the reset has one of each shape to remove.
    turnUpright();
    previewer.setVirtual(false);
    told();
    const CameraKorva& camera = *cameras.camera();
    effects->resetRecordOf(camera);
    overlays.reset(camera);
    // The virtual camera is off here, yet the overlay must be hidden explicitly and before the
    // "off".
    EXPECT_THAT(told(), ElementsAre("OVERLAY_VISIBLE 1 hidden", "off")) << "a call may show it";
    // A call of each shape leads to each of the two scenes, and both must be empty and off.
    for (const auto& [width, height] : {std::pair(1080, 1920), std::pair(1280, 720)}) {
        hear({.running = true, .inCall = true, .picture = makeViewData(width, height, 30)});
        EXPECT_FALSE(view.enabled());
        EXPECT_EQ(overlays.itemCount(), 0);
    }
}

TEST_F(Overlays, AreNamedCopiedAndOrdered) {
    const int logo = addPicture();
    overlays.updateOverlayName(addText(), "Text 5");
    addText();
    overlays.updateOverlayPosition(logo, 0.999F, 0.5);
    overlays.toggleOverlayMirrorH(logo);
    overlays.duplicateOverlay(logo);
    const OverlayItemData copy = item(overlays.duplicateOverlay(logo));
    // The text after "Text 5" is "Text 6", although it is just the second one: the number follows
    // the names in use, not a count.
    EXPECT_THAT(namesFromTheTop(),
                ElementsAre("Picture 1 copy 2", "Picture 1 copy", "Text 6", "Text 5", "Picture 1"));
    EXPECT_TRUE(copy.mirrorH);
    // A copy is shifted to the right and down, but its centre stops at the picture's edge, so
    // 0.999 becomes 1.
    EXPECT_EQ(copy.x, 1);
    // Both copies start from the original, so the second is shifted once, not twice.
    EXPECT_NEAR(copy.y, 0.5111, 0.0001);
    told();

    // The last copy is on top, the logo at the bottom, and 99 doesn't exist: nothing can move, and
    // no command follows.
    EXPECT_FALSE(overlays.moveOverlayUp(copy.id));
    EXPECT_FALSE(overlays.moveOverlayDown(logo));
    EXPECT_FALSE(overlays.moveOverlayDown(99));
    EXPECT_TRUE(overlays.moveOverlayLayer(logo, 2));
    // The logo goes from layer 0 to 2 and passes the two texts, so these three are sent. The
    // copies above keep their places and aren't mentioned.
    EXPECT_THAT(told(), ElementsAre("OVERLAY_Z_INDEX 1", "OVERLAY_Z_INDEX 3", "OVERLAY_Z_INDEX 2"));
    overlays.sendOverlayToBack(copy.id);
    EXPECT_THAT(namesFromTheTop(),
                ElementsAre("Picture 1 copy", "Picture 1", "Text 6", "Text 5", "Picture 1 copy 2"));
    EXPECT_EQ(view.selectedIndex(), 4);
    EXPECT_EQ(overlays.clearAllOverlays(), 5);
    EXPECT_THAT(storedScene().items, IsEmpty());
}

TEST_F(Overlays, ANewOneLiesBelowThoseThatNobodyHasMoved) {
    const OverlayItemData first = item(addText());
    const OverlayItemData second = item(addText());
    const OverlayItemData third = item(addPicture());
    EXPECT_EQ(QPointF(first.x, first.y), QPointF(0.5, 0.5));
    // y is the centre, so the second text's centre is no higher than the first one's lower edge.
    EXPECT_GE(second.y, first.y + first.height / 2);
    EXPECT_GT(third.y, second.y);
    overlays.updateOverlayPosition(first.id, 0.1F, 0.1F);
    // The first text has been moved away by the user, so the middle is free again for a new one.
    EXPECT_EQ(item(addText()).y, 0.5F);
}

TEST_F(Overlays, AReplacedPictureKeepsItsWidthAndARefusedOneChangesNothing) {
    const int logo = addPicture();
    overlays.updateOverlaySize(logo, 0.5, 0.1F);
    const QString square = picture({100, 100}, "square.png");
    overlays.updateOverlayContent(logo, QUrl::fromLocalFile(square).toString());
    EXPECT_TRUE(eventually([&] { return item(logo).content == square; }));
    // Half of 1920 is 960 pixels, and a square picture needs as many in height. The stretched
    // height of 0.1 from before is not kept.
    EXPECT_FLOAT_EQ(item(logo).height, 960.0F / 1080);
    const OverlayItemData before = item(logo);
    const QSignalSpy refused(&overlays, &OverlayZeruzezera::overlayImageResolutionExceeded);
    overlays.updateOverlayContent(logo, picture({2000, 1200}, "large.png"));
    EXPECT_TRUE(eventually([&] { return refused.size() == 1; }));
    EXPECT_EQ(item(logo), before);
}

TEST_F(Overlays, AStyleChangesOnlyWhatItNamesAndItsFontServesNewTexts) {
    const int text = addText();
    const float plainWidth = item(text).width;
    overlays.updateOverlayStyle(text, {{"bold", true}});
    overlays.updateOverlayStyle(text, {{"underline", true}, {"textColor", QColor(255, 128, 0)}});
    // The second call names underline but not bold, and bold stays: 5 holds both flags, 1 and 4.
    EXPECT_EQ(item(text).fontStyle, 5);
    EXPECT_EQ(item(text).fontColor, "#FF8000");
    EXPECT_GT(item(text).width, plainWidth);
    overlays.updateOverlayStyle(text, {{"fontFamily", "Orbitron Bold"}, {"fontSize", 0}});
    // 0 is raised to the smallest font size, 1.
    EXPECT_EQ(item(text).fontSize, 1);
    EXPECT_TRUE(item(addText()).fontPath.endsWith("/Orbitron Bold.ttf"));
}

TEST_F(Overlays, AVideoThatHasEndedIsPausedOnce) {
    const auto file = madeByFfmpeg(pc.folder() / "a.mp4", "-f lavfi -i color=s=64x32 -frames:v 3 -c:v mpeg4");
    overlays.addVideoOverlayToCanvas(QString::fromStdString(file), 0.5, 0.5, 0, 0);
    const int video = nextOverlay();
    const QSignalSpy changed(&overlays, &OverlayZeruzezera::overlayRuntimeStatusChanged);
    // The number 1 is not taken for true, and no overlay has the id 0, so the video plays on.
    overlays.updateOverlayStatus(R"([{"id": 1, "finished": 1}, {"id": 0, "finished": true}])");
    EXPECT_FALSE(item(video).paused);
    const int preset = addPreset();
    // Ids and flags may also come as strings in any case, and the list may have either name; the
    // empty one doesn't hide the filled one.
    const QString ended = R"({"overlay_status": [], "overlayStatus": [{"id": "1", "finished": "TRUE"}]})";
    overlays.updateOverlayStatus(ended);
    EXPECT_TRUE(view.selectedOverlayPaused() && view.selectedOverlayFinished());
    EXPECT_EQ(controls.presets().getSelectId(), preset) << "nobody has edited anything";

    overlays.toggleOverlayPaused(video);
    // The video is paused when it turns from running to finished, not whenever it is reported as
    // finished. Otherwise an old report would undo the user's click.
    overlays.updateOverlayStatus(ended);  // The service has not begun again yet.
    overlays.updateOverlayStatus("no JSON");
    EXPECT_FALSE(item(video).paused);
    // A valid list that no longer names the video clears its finished state, unlike the unreadable
    // text before it.
    overlays.updateOverlayStatus("[]");
    EXPECT_FALSE(overlays.overlayFinished(video));
    EXPECT_EQ(changed.size(), 3);
}

TEST_F(Overlays, APresetShowsWhatItSawAndHidesTheRest) {
    PresetSceneManager& presets = controls.presets();
    const int bare = addPreset();
    const int logo = addPicture();
    EXPECT_EQ(presets.getSelectId(), PresetList::kNone) << "an edit leaves the preset";
    const int withLogo = addPreset();
    overlays.selectOverlay(kNoOverlay);
    EXPECT_EQ(presets.getSelectId(), withLogo) << "selecting is no edit";
    // The preset must undo the move, the new text and the switch-off. The name isn't part of what
    // it restores.
    overlays.updateOverlayPosition(logo, 0.1F, 0.1F);
    overlays.updateOverlayName(logo, "Ours");
    const int text = addText();
    overlays.setEnabled(false);

    presets.use(withLogo);
    EXPECT_EQ(presets.getSelectId(), withLogo);
    EXPECT_TRUE(view.enabled());
    EXPECT_EQ(item(logo).x, 0.5);
    EXPECT_EQ(item(logo).name, "Ours");
    // The text is newer than the preset. It is hidden, not removed, so the user doesn't lose it.
    EXPECT_FALSE(item(text).visible);
    told();
    presets.use(bare);
    // The text is hidden already, so just the logo is sent.
    EXPECT_THAT(told(), ElementsAre("OVERLAY_VISIBLE 1 hidden"));

    const QString snapshot = PathHelper::GetOverlayFile(cameras.camera()->serialNum(), withLogo);
    ASSERT_TRUE(QFile::exists(snapshot));
    // The logo was the one overlay in the snapshot, so its file goes too, and the preset no longer
    // refers to a shape.
    overlays.removeOverlay(logo);
    EXPECT_FALSE(QFile::exists(snapshot));
    EXPECT_EQ(presets.itemById(withLogo).overlay_aspect_key, "");
}

TEST_F(Overlays, APresetDoesNotTurnANewOverlayIntoADroppedOneWithItsId) {
    const QString lost = item(addPicture()).content;
    // Written to the same logo.png as the first, so removing that one file makes both overlays
    // unloadable.
    addPicture();
    const int preset = addPreset();
    ASSERT_TRUE(QFile::remove(lost));
    overlays.reloadStorageForVirtualCameraReady();
    // Both overlays were dropped on reloading, so the ids start at 1 again and now clash with
    // those in the preset's snapshot.
    ASSERT_EQ(addText(), 1);
    const QString other = picture({100, 100}, "other.png");
    ASSERT_EQ(addFile(other), 2);

    controls.presets().use(preset);
    // Equal ids aren't enough: 1 is now a text and 2 has another file. Neither takes over the
    // stored picture, and both are hidden as overlays that the preset didn't see.
    EXPECT_TRUE(item(1).isText());
    EXPECT_EQ(item(2).content, other);
    EXPECT_FALSE(item(1).visible || item(2).visible);
}

}  // namespace
