/*
 * Drives the virtual camera's effects as the user, a preset, the camera or the service would, and
 * checks the commands that go out, the records in the parameter file and what the effects say of
 * themselves. Many tests call sent() after their preparations to empty the list, so that the next
 * call shows just the commands of the step in question. What still holds after restart() was read
 * back from the files. The last three tests use the store of the records alone, without a camera
 * or a service.
 */
#include <QJsonObject>
#include <QSignalSpy>

#include "desk.h"
#include "desktop/camera/motion/video_modes.h"
#include "desktop/common/json_list.h"
#include "desktop/common/path_helper.h"
#include "desktop/virtual_camera/backgrounds/builtin_backgrounds.h"
#include "platform/system/clock.h"
#include "vcam/pipe_exchange.h"
#include "vcam/virtual_camera_message.pb.h"

using namespace Webcam;
using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using Effects = Desk;

namespace {

/// Ends nothing else: a smart whiteboard stays.
const std::string kNoBackground = "USE_NORMAL END_BACKGROUND";

// Hands over the built-in file as it is. Whether the one for an upright picture goes out instead
// is up to the effects.
void replace(VirtualCameraZeruzezera& effects, int id) {
    effects.backgroundReplace(true, id, builtinBackgroundFile(id));
}

}  // namespace

TEST_F(Effects, SendsTheBlurWithTheRadiusOfItsModeAndBringsItBackAtTheNextStart) {
    const std::string mode = "USE_BACKGROUND_BLUR CHANGE_BOKEH_MODE ";
    effects->setEnableBlurred(true);
    // Neither radius is sent: 75 is what mode 0 has already, and the other belongs to mode 2,
    // which isn't in use yet.
    effects->setBlurRadius(75);
    effects->setBlurRadiusPro(30);
    EXPECT_THAT(sent(), ElementsAre(mode + "0 75")) << "a radius goes out when it is new and in use";
    // Mode 7 is ignored, while choosing mode 2 again sends its command again. Each mode brings its
    // own radius, 75, 50 and 30.
    for (const int wanted : {0, 1, 7, 2, 2})
        effects->setBlurredMode(wanted);
    // Mode 2 is in use now, so the new radius goes out at once, in a command that leaves the mode
    // alone.
    effects->setBlurRadiusPro(31);
    EXPECT_THAT(sent(), ElementsAre(mode + "0 75", mode + "1 50", mode + "2 30", mode + "2 30",
                                    "USE_BACKGROUND_BLUR ADJUST_BLUR_RADIUS 31"));
    restart();
    EXPECT_TRUE(effects->isBlurred() && effects->blurredMode() == 2 && effects->blurRadiusPro() == 31);
    effects->setUseVirtualParam(true);
    EXPECT_EQ(sent().back(), kNoBackground);
    EXPECT_FALSE(stored().enable_bokeh);
}

TEST_F(Effects, AreInTheirFileWhenTheServiceReadsIt) {
    constexpr std::chrono::milliseconds kSlowDisk{300};
    // Keeps the writer busy, so that the blur's save has to wait its turn. A command that overtook
    // the save would let the service read a file without the blur.
    records->writer().post("another file", [=] { std::this_thread::sleep_for(kSlowDisk); });
    effects->setEnableBlurred(true);
    effects->confirmCamera(true);
    sent();
    // Reads the file without flush(), which would wait for the save and hide a wrong order.
    const auto inFile = korva::vcam::ReadStoredCameras(korva::vcam::VirtualCamParamsFile());
    EXPECT_TRUE(std::ranges::any_of(inFile, &VirtualCamParam::enable_bokeh));
}

TEST_F(Effects, KeepsEachCameraItsOwn) {
    effects->setBlurredMode(0);
    store(&VirtualCamParam::format_id, "1280x720P30");
    store(&VirtualCamParam::previewSwitch, true);
    sent();
    // The second camera starts with its own switches off, but shows the blur of the first until
    // something is chosen for it.
    effects->setCamera(cameras.GetCameraByIndex(1));
    EXPECT_FALSE(record().use_virtual || record().previewSwitch);
    EXPECT_TRUE(effects->isBlurred()) << "as by the camera before, until he chooses";
    effects->setUseVirtualParam(true);
    EXPECT_FALSE(effects->isBlurred());
    // Binds the first camera again. The choice made for the second must not have touched its blur
    // or its format.
    restart();
    EXPECT_TRUE(effects->isBlurred() && record().use_virtual && record().previewSwitch);
    EXPECT_EQ(record().format_id, "1280x720P30");

    sent();
    // Without a camera there is no record to change: the setters send nothing, and similarity()
    // gives the default of 40.
    effects->setCamera(nullptr);
    effects->setBlurredMode(2);
    effects->setSimilarity(5);
    EXPECT_THAT(sent(), IsEmpty());
    EXPECT_EQ(effects->similarity(), 40);
}

TEST_F(Effects, LeaveWhatOthersSeeOfTheNextCameraToTheService) {
    replace(*effects, 4);
    sent();
    // The third camera is the one without a virtual camera.
    effects->setCamera(cameras.GetCameraByIndex(2));
    effects->setSimilarity(5);
    effects->confirmCamera(true);
    EXPECT_THAT(sent(), IsEmpty()) << "the service can't open this model, and stays with the camera before";

    // The step over no camera sends nothing either. The bare SWITCH_DEVICE carries no effect of
    // the new camera; that the user chose it is told separately, on confirmation.
    effects->setCamera(nullptr);
    effects->setCamera(cameras.GetCameraByIndex(1));
    EXPECT_THAT(sent(), ElementsAre("SWITCH_DEVICE")) << "a background would show the room that it hides";
    effects->confirmCamera(true);
    EXPECT_THAT(sent(), ElementsAre("SWITCH_DEVICE CHOSEN_BY_USER"));
}

TEST_F(Effects, ShowTheBlurThatTheServiceKeepsUnlessTheUserHasChosenMeanwhile) {
    CameraMessageResponse kept;
    ASSERT_TRUE(kept.ParseFromString(statusReply("kept_blur: 80")));
    const QSignalSpy told(&effects->client(), &VcamClient::statusTold);
    std::optional<ServedPipe> service;
    service.emplace(korva::vcam::kStatusPipe, [&](const std::string&) {
        const auto choose = [&] { effects->setUseVirtualParam(true); };
        // The answer waits on the pipe's thread until the choice has been made on the test's
        // thread. So the choice falls between the question and its answer, and the blur in that
        // answer is out of date. It works because eventually() lets the queued call through while
        // it waits.
        QMetaObject::invokeMethod(&*effects, choose, Qt::BlockingQueuedConnection);
        return kept.SerializeAsString();
    });
    // Two more reports must have come in, so that the test doesn't look before an answer was dealt
    // with.
    ASSERT_TRUE(eventually([&, before = told.size()] { return told.size() >= before + 2; }));
    EXPECT_FALSE(effects->isBlurred());
    service.reset();
    sent();

    // From here on nobody chooses anything, so the same answer is taken over.
    service.emplace(korva::vcam::kStatusPipe, [&](const std::string&) { return kept.SerializeAsString(); });
    EXPECT_TRUE(eventually([&] { return effects->isBlurred(); }));
    EXPECT_EQ(effects->blurRadius(), 80);
    EXPECT_FALSE(stored().enable_bokeh) << "it is the call's, not the camera's";
    EXPECT_THAT(sent(), IsEmpty());
    // Now the blur becomes the user's own, so it goes out as a whole, with its mode, and not just
    // as a new radius.
    effects->setBlurRadius(90);
    EXPECT_THAT(sent(), ElementsAre("USE_BACKGROUND_BLUR CHANGE_BOKEH_MODE 0 90"));
}

TEST_F(Effects, HideTheRoomAlsoWhereTheServiceFindsAnOldFile) {
    const std::filesystem::path file = korva::vcam::VirtualCamParamsFile();
    effects->flush();
    std::filesystem::remove(file);
    // A folder that isn't empty can't be replaced by a file, so saving fails until it is gone.
    std::filesystem::create_directories(file / "in the way");
    const QSignalSpy notSaved(&*effects, &VirtualCameraZeruzezera::settingsNotSaved);
    effects->setBlurredMode(0);
    EXPECT_TRUE(eventually([&] { return !notSaved.empty(); }));
    sent();
    // Once the service reports that it runs, the program sends the blur again, because the service
    // can't have read it from the file.
    const ServedPipe service(korva::vcam::kStatusPipe, [](const std::string&) { return statusReply(""); });
    ASSERT_TRUE(eventually([&] { return effects->client().status().running; }));
    EXPECT_THAT(sent(), ElementsAre("USE_BACKGROUND_BLUR CHANGE_BOKEH_MODE 0 75"));
    // The failure is told once, not again with the later commands.
    EXPECT_EQ(notSaved.size(), 1);

    // With the way free, the flush in stored() writes what couldn't be saved before.
    std::filesystem::remove_all(file);
    EXPECT_TRUE(stored().enable_bokeh) << "the program stores it at its end";
}

TEST_F(Effects, ReplacesByTheFileThatFitsAndNeverByAMissingOne) {
    effects->setBlurredMode(0);
    sent();
    replace(*effects, 5);
    // Blur and background exclude each other in the record, so choosing one clears the other.
    EXPECT_FALSE(stored().enable_bokeh);
    // Turning the preview sends the background in use again, as its file for an upright picture.
    // Id 2 has no such file and goes out as it is.
    effects->setPreview({.isVirtual = true, .vertical = true});
    replace(*effects, 2);
    // For a built-in background the id decides and not the path: the file of 3 is given, and that
    // of 13 is sent.
    effects->backgroundReplace(true, 13, resourcesFolder() + "/background/default3.mp4");
    EXPECT_EQ(effects->backgroundSingleton()->currentBackgroundId(), 13);
    // The missing file changes nothing, so 13 stays current.
    effects->backgroundReplace(true, 20, "/gone.jpg");
    const std::string image = "USE_BACKGROUND_REPLACE_IMAGE IMAGE_VIDEO_PATH ";
    EXPECT_THAT(sent(),
                ElementsAre(image + "default5.jpg", image + "default5_horizontal.jpg", image + "default2.jpg",
                            "USE_BACKGROUND_REPLACE_VIDEO IMAGE_VIDEO_PATH default13.mp4"));
    EXPECT_TRUE(stored().enable_backgroup_replace);
    EXPECT_EQ(effects->backgroundSingleton()->currentBackgroundId(), 13);

    VirtualCameraInfo preset = effects->GetCurrentVirtualCameraInfo(*cameras.GetCameraByIndex(0));
    // A preset can't keep the former background, as it asks for another. With its file gone, the
    // blur hides the room instead.
    preset.background.file = "/gone.mp4";
    effects->UseVirtualCameraInfo(preset, false);
    EXPECT_TRUE(effects->isBlurred());
    EXPECT_THAT(sent(), testing::Not(Contains(kNoBackground))) << "a call would see the room";
}

TEST_F(Effects, FindsTheUsersBackgroundAgainUnderItsNewId) {
    const QUrl first = QUrl::fromLocalFile(builtinThumbnailFile(1)),
               second = QUrl::fromLocalFile(builtinThumbnailFile(2)),
               third = QUrl::fromLocalFile(builtinThumbnailFile(3));
    QSignalSpy refused(&*effects, &VirtualCameraZeruzezera::addBackGroundTemplateFailedToast);
    // The three files give one command, for the last one accepted. The refused film takes no id,
    // so the two pictures are 15 and 16.
    effects->appendFiles({first, QUrl::fromLocalFile("/film.webm"), second});
    EXPECT_EQ(refused.size(), 1);
    EXPECT_THAT(sent(), ElementsAre("USE_BACKGROUND_REPLACE_IMAGE IMAGE_VIDEO_PATH default_thumbnail2.jpg"));
    effects->removeCustomReplace(15);
    effects->appendFiles({third});  // It gets the id 15 now, and 16 at the next start.
    // The list now holds the second and the third picture, which are numbered 15 and 16 at the
    // start. The third was in use as 15, so a remembered id alone would bring back the wrong one.
    restart();
    EXPECT_EQ(effects->backgroundSingleton()->currentBackgroundId(), 16);
    // Removing the background in use turns to the blur, not to the plain picture.
    effects->removeCustomReplace(16);
    EXPECT_EQ(sent().back(), "USE_BACKGROUND_BLUR CHANGE_BOKEH_MODE 0 75") << "the room stays hidden";
}

TEST_F(Effects, GreenScreenNeedsABackgroundAndRemembersEachColoursParameters) {
    QSignalSpy colorNeeded(&*effects, &VirtualCameraZeruzezera::keyColorNeeded);
    effects->setChromaKeyEnabled(true);
    const QString deleted = QString::fromStdString(pc.folder() / "deleted.jpg");
    QFile::copy(builtinThumbnailFile(1), deleted);
    effects->backgroundReplace(true, 15, deleted);
    // The file goes only after it was chosen, so the effects have a background whose picture can't
    // be loaded any more.
    QFile::remove(deleted);
    sent();
    effects->setChromaKeyEnabled(true);
    EXPECT_FALSE(effects->chromaKeyEnabled());
    EXPECT_THAT(sent(), IsEmpty()) << "the service still has the picture, and goes on hiding the room";
    replace(*effects, 1);
    effects->setChromaKeyEnabled(true);
    effects->setSimilarity(60);
    sent();
    // With the green screen on, a new background goes out as the key's picture, followed by the
    // whole set of parameters, among them the similarity of 60 chosen before.
    replace(*effects, 2);
    const std::string key = "USE_CHROMA_KEY CHROMA_KEY_";
    EXPECT_THAT(sent(),
                ElementsAre(key + "BACKGROUD_IMAGE default2.jpg", key + "SIMILARITY 60", key + "SMOOTHNESS 9",
                            key + "SPILL 10", key + "EDGE_ENHANCEMENT 50", key + "COLOR #00ff00"));
    // Blue has parameters of its own. Only the colour and the two values that differ are sent:
    // similarity from 60 to 33, and smoothness from 9 to 8.
    effects->setKeyColor(Qt::blue);
    effects->applyCurrentColorParams();
    EXPECT_THAT(sent(), ElementsAre(key + "COLOR #0000ff", key + "SIMILARITY 33", key + "SMOOTHNESS 8"));
    // This colour is neither the green nor the blue one. Its reset gives 40 and 20, while the 60
    // stored for green and the 33 for blue remain.
    effects->setKeyColor(QColor("#123456"));
    effects->resetParamsToCurrentColorDefault();
    EXPECT_EQ(std::tuple(stored().similarity, stored().edgeEnhancement, stored().green_similarity,
                         stored().blue_similarity),
              std::tuple(40, 20, 60, 33));

    sent();
    effects->setEnableManualColorPicking(true);
    // Ends the key but not the background, which goes on as a plain replacement. Picking a colour
    // by hand ends with it.
    effects->setChromaKeyEnabled(false);
    EXPECT_THAT(sent(), ElementsAre("USE_BACKGROUND_REPLACE_IMAGE IMAGE_VIDEO_PATH default2.jpg"));
    EXPECT_FALSE(effects->enableManualColorPicking());
    effects->setChromaKeyEnabled(true);
    EXPECT_EQ(colorNeeded.size(), 2) << "until a colour was found";
}

TEST_F(Effects, RestWhileTheCameraShowsABoardOrADesk) {
    const auto camera = cameras.GetCameraByIndex(0);
    QSignalSpy told(&*effects, &VirtualCameraZeruzezera::noticeBlurredTimeLine);
    // From here to the end of the test nothing may be sent, although the effect pauses and returns
    // several times.
    effects->setBlurredMode(2);
    sent();
    camera->setVideoModeToCamera(VideoMode::WhiteBoard);
    ASSERT_TRUE(eventually([&] { return effects->pauseBlurred(); }));
    EXPECT_FALSE(effects->isBlurred());
    EXPECT_TRUE(stored().enable_bokeh) << "what starts now must blur when the room is back";
    EXPECT_TRUE(effects->GetCurrentVirtualCameraInfo(*cameras.GetCameraByIndex(0)).background.hidesRoom())
        << "and so must a preset that is saved now";
    // From one such mode to the next the pause goes on, and the user isn't told a second time.
    camera->setVideoModeToCamera(VideoMode::DeskView);
    ASSERT_TRUE(eventually([&] { return camera->deskViewMode(); }));
    EXPECT_TRUE(effects->pauseBlurred());
    EXPECT_EQ(told.size(), 1);
    {
        // The status names another camera as the one in the call, so this camera's desk is no
        // reason to pause. When the pipe ends with the block, the pause is back.
        const ServedPipe service(korva::vcam::kStatusPipe,
                                 [](const std::string&) { return statusReply("call_camera: 'another'"); });
        EXPECT_TRUE(eventually([&] { return effects->isBlurred(); }))
            << "it stands in, and others see no desk";
    }
    EXPECT_TRUE(eventually([&] { return effects->pauseBlurred(); }));

    // Makes the simulated camera refuse to leave the mode. The pause must follow what the camera
    // does, not what was asked of it.
    Camsim::tell({"set", camsim.serial(), "fail.A2=1"});
    QSignalSpy refused(&camera->modes(), &VideoModes::refused);
    camera->exitAllMode();
    EXPECT_TRUE(eventually([&] { return !refused.isEmpty(); }));
    EXPECT_TRUE(effects->pauseBlurred()) << "the desk is still there";
    Camsim::tell({"set", camsim.serial(), "fail.A2=0"});
    camera->exitAllMode();
    EXPECT_TRUE(eventually([&] { return effects->isBlurred(); }));
    EXPECT_THAT(sent(), IsEmpty()) << "the service asks the camera itself";
}

TEST_F(Effects, AChoiceBeforeABoardCountsWhenTheRoomIsBack) {
    const auto first = cameras.GetCameraByIndex(0);
    replace(*effects, 6);
    const VirtualCameraInfo preset = effects->GetCurrentVirtualCameraInfo(*cameras.GetCameraByIndex(0));
    // Clears the background, so that what shows up later can only come from the preset.
    effects->setUseVirtualParam(true);
    first->modes().assume(VideoMode::SmartWhiteBoard);
    bind(0);
    // The preset is used while the board is shown, so its background is taken as chosen but rests
    // for now.
    effects->UseVirtualCameraInfo(preset, false);
    EXPECT_TRUE(effects->pauseBackRed() && !effects->isBackReplace());
    bind(1);
    EXPECT_FALSE(effects->isBackReplace() || effects->pauseBackRed());
    QSignalSpy told(&*effects, &VirtualCameraZeruzezera::noticeBackgroudTimeLine);
    // Coming back to a camera whose effect rests tells the user again, though its mode hasn't
    // changed.
    bind(0);
    EXPECT_EQ(told.size(), 1);
    // The end of the board brings the background back without a new choice, and the effects are
    // again those of the preset.
    first->modes().assume(VideoMode::Normal);
    EXPECT_TRUE(effects->isBackReplace());
    EXPECT_EQ(effects->GetCurrentVirtualCameraInfo(*cameras.GetCameraByIndex(0)), preset);
    first->modes().assume(VideoMode::WhiteBoard);
    // Choosing no background during the pause counts at once: it is sent and stored, and nothing
    // is left that could come back.
    effects->setUseVirtualParam(true);
    EXPECT_EQ(sent().back(), kNoBackground);
    EXPECT_FALSE(stored().enable_backgroup_replace || effects->pauseBackRed());
}

TEST_F(Effects, APresetBringsItsEffectsBackAndStaysSelected) {
    replace(*effects, 6);
    effects->setChromaKeyEnabled(true);
    effects->setSpill(22);
    effects->setBeautyFilterParams(1, 40);
    const VirtualCameraInfo preset = effects->GetCurrentVirtualCameraInfo(*cameras.GetCameraByIndex(0));
    effects->resetVirtualCameraParams();
    EXPECT_EQ(sent().back(), kNoBackground) << "the reset's last command mustn't start an effect";
    EXPECT_TRUE(!stored().any() && !stored().use_virtual && !stored().chromaKeyEnabled &&
                stored().spill == 10);

    // The direct preview can't show the preset, so the effects have to ask for the virtual one.
    effects->setPreview({});
    const auto showVirtualCamera = [this] {
        store(&VirtualCamParam::use_virtual, true);
        effects->setPreview({.isVirtual = true});
    };
    // Does what the program does on that request. A single shot is enough, as the virtual preview
    // stays on afterwards.
    QObject::connect(&*effects, &VirtualCameraZeruzezera::virtualPreviewNeeded, &*effects, showVirtualCamera,
                     Qt::SingleShotConnection);
    QSignalSpy unselected(cameras.GetCameraByIndex(0).get(), &CameraKorva::presetSceneCancelSelected);
    effects->UseVirtualCameraInfo(preset, false);
    EXPECT_EQ(effects->GetCurrentVirtualCameraInfo(*cameras.GetCameraByIndex(0)), preset);
    // The preset names the file for a lying picture; the one for an upright picture must be chosen
    // when it is used.
    effects->setPreview({.isVirtual = true, .vertical = true});
    effects->UseVirtualCameraInfo(preset, false);
    EXPECT_THAT(stored().backgroundImage, testing::EndsWith("default6_horizontal.jpg"))
        << "the preset was saved in the other orientation";
    effects->UseVirtualCameraInfo({}, false);
    // An empty preset switches the effects off with a delay, so the test has to wait for it.
    EXPECT_TRUE(eventually([this] { return !stored().enable_backgroup_replace && !stored().any(); }));
    EXPECT_EQ(unselected.size(), 0);
    effects->setBlurredMode(0);
    // The presets' own changes didn't count as the user's. The blur chosen by hand does, and ends
    // the selection.
    EXPECT_EQ(unselected.size(), 1);
}

TEST_F(Effects, EachOnTheWholePictureComesWithAPresetAndGoesWithAReset) {
    // Starts from a set with every effect, so an effect left out of the saving, the sending or the
    // reset shows up here.
    VirtualCameraInfo preset{.virtual_camera_opened = true, .effects = korva::vcam::everyPictureEffect()};
    preset.effects.beaty_name = "style_makeup/naicha";
    preset.effects.beaty_template = "elegant_mode";
    const auto expectPreset = [&] {
        // What the service gets can differ from what was set, as some strengths are scaled; the
        // preset must give back the values as set.
        EXPECT_EQ(applied(), appliedEffects(preset.effects));
        EXPECT_EQ(effects->GetCurrentVirtualCameraInfo(*cameras.GetCameraByIndex(0)).effects, preset.effects);
    };
    effects->UseVirtualCameraInfo(preset, false);
    expectPreset();
    effects->resetVirtualCameraParams();
    EXPECT_FALSE(applied().any() || stored().any()) << "a running call would keep it";
    effects->UseVirtualCameraInfo(preset, false);
    restart();
    expectPreset();
}

TEST_F(Effects, ALateSwitchingOffLeavesAnotherCameraAlone) {
    bind(1);
    effects->setBlurredMode(0);
    bind(0);
    const platform::clock::Faster faster(100);
    // Asks for the delayed way of switching off and changes the camera before the delay is over.
    // What comes late must not hit the second camera's blur.
    effects->UseVirtualCameraInfo({}, true);
    bind(1);
    QTest::qWait(100);
    EXPECT_TRUE(effects->isBlurred());
}

TEST_F(Effects, BeautyIsSentScaledAndStoredAsItWasSet) {
    effects->selectBeautyFilter(4);
    effects->setBeautyFilterParams(2, 55);
    effects->selectBeautyTemplate(1);
    effects->beautyTemplateInfoViewModel().setSelectIdSmooth(45);
    const std::string filter = "USE_BYTEDANCE_EFFECT ", look = "USE_BYTEDANCE_TEMEPLATE BEAUTY_";
    // The scale depends on the filter: 55 for the third one goes out as 55 x 0.8 = 44, after its
    // default of 50 as 40. The look's smoothness is halved, with 45 giving 22. The view models and
    // the file keep 55 and 45.
    EXPECT_THAT(sent(),
                ElementsAre(filter + "oumei 35", filter + "ailingzhuang 40", filter + "ailingzhuang 44",
                            look + "WHITENING nature_mode 30", look + "SMOOTH nature_mode 20",
                            look + "CLEAR nature_mode 20", look + "SMOOTH nature_mode 22"));
    bind(1);
    effects->selectBeautyTemplate(1);
    EXPECT_FALSE(effects->beautyTemplateInfoViewModel().hasChanges()) << "each camera has its own";
    restart();
    EXPECT_EQ(effects->beautyInfoViewModel().selectIdStrength(), 55);
    EXPECT_EQ(effects->beautyTemplateInfoViewModel().selectIdSmooth(), 45);
    effects->beautyTemplateInfoViewModel().resetCurrentTemplate();
    // The look's own value is 40, which was sent above as 20.
    EXPECT_EQ(stored().beaty_smooth, 40);
}

TEST_F(Effects, BeautyRestsIn4kAndComesBack) {
    effects->setBeautyFilterParams(0, 61);
    sent();
    effects->setPreview({.isVirtual = true, .is4k = true});
    // A strength of 0 without a name switches the filter off. The 61 stays remembered for the way
    // back.
    EXPECT_THAT(sent(), ElementsAre("USE_BYTEDANCE_EFFECT 0"));
    EXPECT_FALSE(effects->beautyInfoViewModel().enable());
    effects->setPreview({.isVirtual = true});
    EXPECT_THAT(sent(), ElementsAre("USE_BYTEDANCE_EFFECT qise 61"));
}

TEST_F(Effects, BeautyThatNobodySeesIsOnlySentAndTheCameraKeepsItsOwn) {
    effects->setBeautyFilterParams(0, 61);
    // In the direct preview the picture shows no beauty effect, so what is chosen now is sent but
    // doesn't reach the camera's record.
    effects->setPreview({});
    sent();
    effects->selectBeautyFilter(1);
    EXPECT_THAT(sent(), ElementsAre("USE_BYTEDANCE_EFFECT naicha 50"));
    effects->UseVirtualCameraInfo({}, false);
    EXPECT_TRUE(eventually([this] { return !applied().any(); }));
    EXPECT_EQ(stored().beaty_name, "style_makeup/qise") << "a preset of the direct preview";
    // With the virtual preview the camera's own filter returns, not the one chosen in between.
    effects->setPreview({.isVirtual = true});
    EXPECT_THAT(sent(), ElementsAre("USE_BYTEDANCE_EFFECT qise 61"));
}

TEST_F(Effects, AFilterKeepsTheStrengthThatAPresetBroughtUntilAReset) {
    effects->UseVirtualCameraInfo({.virtual_camera_opened = true,
                                   .effects = {.beaty_name = "style_makeup/naicha", .beaty_strength = 33}},
                                  false);
    // Leaves the filter that the preset brought, so that its 33 has to be remembered with the
    // filter itself and not just as the strength in use.
    effects->selectBeautyFilter(0);
    restart();
    effects->selectBeautyFilter(1);
    EXPECT_EQ(effects->beautyInfoViewModel().selectIdStrength(), 33);
    effects->beautyInfoViewModel().setSelectIdStrength(34);
    effects->resetVirtualCameraParams();
    effects->flush();
    // The reset also reaches filters that aren't selected, and gives them the default strength of
    // 50 again.
    for (const QJsonValue filter : readJsonList(PathHelper::GetAppLocalDataDir() + "/custom_beaty.json"))
        EXPECT_TRUE(filter["strength"] == 50 && filter["select"] == false) << filter["id"].toInt();
}

TEST_F(Effects, AFilterComesBackWithTheVirtualStreamInItsCamerasOwnStrength) {
    const auto useVirtual = [this](bool use) {
        store(&VirtualCamParam::use_virtual, use);
        effects->setPreview({.isVirtual = use});
    };
    effects->setBeautyFilterParams(0, 20);
    // Both cameras use the same filter in different strengths, and the stream is off while the
    // camera changes. The 90 of the second must not remain when the first returns.
    useVirtual(false);
    bind(1);
    useVirtual(true);
    effects->setBeautyFilterParams(0, 90);
    bind(0);
    useVirtual(true);
    EXPECT_EQ(applied().beaty_strength, 20);
}

TEST_F(Effects, ACallsMakeUpShowsAndIsKeptWhileTheUsersSwitchIsOff) {
    effects->setBeautyFilterParams(0, 20);
    store(&VirtualCamParam::use_virtual, false);
    effects->setPreview({});
    sent();
    restart();
    // At the start the user's switch is off, but the command that takes the filter away mustn't go
    // out, as a call may be using it.
    EXPECT_THAT(sent(), testing::Not(Contains("USE_BYTEDANCE_EFFECT 0"))) << "the call would lose it";
    // The preview turns virtual although the record's switch is off. The filter shows again, and a
    // change to it is stored.
    effects->setPreview({.isVirtual = true});  // It joins the call.
    EXPECT_EQ(effects->beautyInfoViewModel().selectId(), 0);
    effects->setBeautyFilterParams(3, 45);
    EXPECT_EQ(std::tuple(stored().beaty_name, stored().beaty_strength),
              std::tuple("style_makeup/touxianggan", 45));
}

TEST_F(Effects, UsageEventsTellOfTheBackgroundAndOfTheGreenScreenApart) {
    settings.setEnableReportData(true);
    std::vector<std::string> told;
    QObject::connect(&events, &EventTracker::reported,
                     [&](const QString& event) { told.push_back(event.toStdString()); });
    // A choice of blur, a new radius and a new background give one event apiece.
    bind(1);
    effects->setBlurredMode(0);
    effects->setBlurRadius(20);
    replace(*effects, 1);
    EXPECT_THAT(std::exchange(told, {}), std::vector<std::string>(3, "finish_background"));
    // These steps give a single event together, and none of the background's, although a blur is
    // switched off among them.
    effects->setChromaKeyEnabled(true);
    effects->setKeyColor(Qt::blue);
    effects->setSpill(20);
    effects->setEnableBlurred(false);
    EXPECT_THAT(told, ElementsAre("greenscreen_params_adjust"));
}

TEST(VirtualCamParams, KeepsRecordsThatWereHandedOutBeforeTheFileExisted) {
    const ScratchPc pc;
    VirtualCamParams store;
    const auto record = store.GetParam("path", "serial");
    store.Save();
    store.awaitFile();
    // The file exists by now, and a request for another record must not replace the one handed out
    // before. Otherwise the 12 would go into an object that no longer gets saved.
    std::ignore = store.GetParam("other path", "other serial");
    record->blur_radius = 12;
    store.Save();
    store.awaitFile();
    EXPECT_EQ(store.GetParam("path", "serial"), record);
    // A camera is found by its serial number, even at another port.
    EXPECT_EQ(VirtualCamParams().GetParam("another port", "serial")->blur_radius, 12);
}

TEST(VirtualCamParams, ADamagedFileOutlastsTheNextSaveAndHidesTheRoomByEachCamera) {
    const ScratchPc pc;
    const std::filesystem::path file = korva::vcam::VirtualCamParamsFile();
    // The text breaks off within a value and has 33 bytes, which must be found whole in the copy
    // put aside.
    pc.write(file, R"([{"sn": "KV1", "enable_bokeh": tr)");
    VirtualCamParams store;
    const auto first = store.GetParam({}, "KV1");
    store.SetLastUsed(*first);
    store.awaitFile();
    EXPECT_EQ(std::filesystem::file_size(file.string() + ".damaged"), 33);

    // The first camera's choice of no background is its own. What the others had can't be known
    // after the damage, so they hide the room until something is chosen for them.
    store.chooseBackground(*first, {});
    store.Save();
    EXPECT_TRUE(store.backgroundOf(*store.GetParam({}, "KV2")).hidesRoom());
    store.awaitFile();
    const auto inFile = korva::vcam::ReadStoredCameras(file);
    // Reads the file as the service does: KV2 must hide the room there too, not just in the
    // program's memory.
    EXPECT_TRUE(backgroundOf(entryOf({.name = {}, .sn = "KV2"}, inFile), inFile).hidesRoom());
}

TEST(VirtualCamParams, AResetLeavesTheOtherCamerasWhatTheyHaveTakenOver) {
    const ScratchPc pc;
    VirtualCamParams store;
    const auto blurred = store.GetParam({}, "KV1"), used = store.GetParam({}, "KV2"),
               neverUsed = store.GetParam({}, "KV3");
    // The order makes KV1 the last one used, with KV2 before it. KV3 stays without any use.
    for (const auto& record : {used, blurred})
        store.SetLastUsed(*record);
    store.chooseBackground(*blurred, {.kind = USE_BACKGROUND_BLUR});
    // Must come before the reset, as it fixes what the other used cameras show by way of KV1.
    // Afterwards KV2 keeps the blur, while KV3, never used, has taken over nothing.
    store.keepTakenOver(*blurred);
    store.chooseBackground(*blurred, {});
    EXPECT_TRUE(store.backgroundOf(*used).hidesRoom());
    EXPECT_FALSE(store.backgroundOf(*neverUsed).hidesRoom());
}
