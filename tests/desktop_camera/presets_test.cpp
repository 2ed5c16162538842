/*
 * Checks how presets are stored, loaded and used, with three places that can hold them: slots in
 * the camera, a project file per serial number and an older position file. load() brings these
 * together as at a start: the camera decides on names and positions of the presets it holds, while
 * the files add what it doesn't give, such as effects. Saving and using a position are lists of
 * steps handed to the camera's monitor, so perform() waits for their end before a test looks at
 * the result. The ProjectFile tests need no camera and turn text into presets and back.
 */
#include <QDir>
#include <QFile>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

#include <gmock/gmock.h>

#include "connected_camera.h"
#include "desktop/camera/device/camera_events.h"
#include "desktop/camera/device/camera_link.h"
#include "desktop/camera/device/camera_monitor.h"
#include "desktop/camera/motion/pan_tilt_zoom.h"
#include "desktop/camera/motion/video_modes.h"
#include "desktop/camera/presets/camera_presets.h"
#include "desktop/camera/presets/preset_positions.h"
#include "desktop/camera/presets/project_file.h"
#include "desktop/camera/preview_situation.h"
#include "desktop/camera_controls/presets/preset_loading.h"
#include "desktop/common/path_helper.h"
#include "platform/system/clock.h"
#include "support/picture_effects.h"
#include "uvc/uvc_camera_extend.h"
#include "vcam/virtual_camera_message.pb.h"

using namespace Webcam;

namespace {

// A file that can't be opened reads as empty, so a test that must tell the two apart has to check
// for the file first.
QByteArray readAll(const QString& path) {
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

void write(const QString& path, const QByteArray& content) {
    QFile file(path);
    // An ASSERT ends just this helper and not the test that called it. Opening with WriteOnly
    // empties a file that was there before.
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write(content);
}

QString projectFile(ConnectedCamera& camera) {
    return PathHelper::GetPresetScenseConfigFile(camera->serialNum());
}

std::vector<PresetSceneInfo> savedPresets(ConnectedCamera& camera) {
    // A missing or unreadable file counts as no presets, so finding an expected name also shows
    // that the file could be read.
    return project_file::read(readAll(projectFile(camera))).value_or(std::vector<PresetSceneInfo>());
}

PresetSceneInfo preset(int id, const QString& name, PTZInfo position = {}) {
    PresetSceneInfo scene;
    scene.id = id;
    scene.name = name;
    scene.valid = true;
    scene.ptz_info = position;
    // Marks effects that come from a stored preset. load() gives out "now" instead, and the two
    // words tell where a loaded preset got its effects.
    scene.virtual_camera_info.effects.beaty_name = "then";
    return scene;
}

std::vector<std::string> names(const std::vector<PresetSceneInfo>& scenes) {
    std::vector<std::string> names;
    for (const PresetSceneInfo& scene : scenes)
        names.push_back(scene.name.toStdString());
    return names;
}

/// As at the start with this camera.
LoadedPresets load(ConnectedCamera& camera) {
    camera->presets().Init();
    // Fills in effects for presets that have none stored, such as those found in the camera alone
    // or in the old file.
    return loadPresets(camera->presets(), [](PresetSceneInfo& preset) {
        preset.virtual_camera_info.effects.beaty_name = "now";
    });
}

/// Sends the steps as the program does, and returns which of them the camera refused.
QStringList perform(ConnectedCamera& camera, std::vector<Series::Step> steps) {
    // Empty until the steps have ended. A list without names means that the camera refused
    // nothing, while no list at all means that the end didn't come.
    std::optional<QStringList> refused;
    camera->monitor().perform(
        {.steps = std::move(steps), .ended = [&](const QStringList& names) { refused = names; }});
    // The callback writes to a local variable, so this function has to wait for it before it
    // returns.
    EXPECT_TRUE(eventually([&] { return refused.has_value(); }));
    return refused.value_or(QStringList("no end"));
}

PresetSceneInfo saved(ConnectedCamera& camera, int id, const QString& name) {
    // Shared with the steps, which fill in the position while they run. The copy is returned after
    // perform() has waited, so it holds what came of them. The project file isn't written here;
    // that takes presets().save().
    const auto scene = std::make_shared<PresetSceneInfo>(preset(id, name));
    perform(camera, camera->positions().AddCurrentPTZInfo(scene));
    return *scene;
}

QStringList use(ConnectedCamera& camera, const PTZInfo& position) {
    return perform(camera, camera->positions().UsePTZInfo(position));
}

using testing::ElementsAre;

}  // namespace

TEST(CameraPresets, BringBackPositionZoomModeAndAiZoom) {
    for (const char* product : {"4c06", "4c05"}) {
        SCOPED_TRACE(product);
        ConnectedCamera camera(product);
        // Puts the camera itself into a state, past the program's own controls, and waits until
        // its report arrives. A host camera gets a window position and the others get angles,
        // where a yaw of 300 comes with a pitch of -150.
        const auto look = [&](int yaw, std::uint16_t x, std::int16_t zoom, VideoMode mode) {
            uvc::VideoModeAuxiliaryData data;
            if (camera->isHostCamera()) {
                data.host_x = data.host_y = x;
            } else {
                data.yaw = yaw;
                data.pitch = -yaw / 2;
            }
            data.zoom = zoom;
            ASSERT_TRUE(camera->link().vendor->SetVideoMode(static_cast<int>(mode), data));
            ASSERT_TRUE(eventually(
                [&] { return camera->modes().mode() == mode && camera->modes().report().zoom == zoom; }));
        };
        look(300, 50000, 200, VideoMode::AutoFraming);
        camera->setAiZoomChecked(true);
        const PresetPositions::ZoomState zoom = camera->positions().GetZoomState();
        const PTZInfo stored = saved(camera, 3, "Desk").ptz_info;
        EXPECT_EQ(stored.firmware_preset_id, 3);

        // Position, zoom, mode and AI zoom all move away from what was stored, so what is found
        // below can only have been brought back.
        look(-200, 1000, 150, VideoMode::Normal);
        camera->setAiZoomChecked(false);
        // Drops the events so far, so that the zoom counted below comes from the preset.
        camera.events();
        use(camera, stored);
        // The zoom state was taken apart from the position, so it is put back by a call of its own
        // once the steps have ended.
        camera->positions().ApplyZoomState(zoom);
        EXPECT_EQ(camera->ptz().zoom(), 2);
        EXPECT_EQ(camera.events().count("zoom"), 1);
        EXPECT_EQ(camera->defaultTrackMode(), 1);
        EXPECT_TRUE(eventually([&] { return camera->autoFramingMode(); }));
        EXPECT_TRUE(camera->aiZoomChecked());
        const uvc::VideoModeAuxiliaryData& now = camera->modes().report();
        EXPECT_EQ(now.zoom, 200);
        if (camera->isHostCamera()) {
            EXPECT_EQ(now.host_x, 50000);
        } else {
            EXPECT_EQ(now.yaw, 300);
            EXPECT_EQ(now.pitch, -150);
        }
        std::int32_t current = -1;
        EXPECT_TRUE(camera->link().vendor->GetCurrentPresetId(current));
        EXPECT_EQ(current, 3);
    }
}

TEST(CameraPresets, BringBackWhiteboardAndDeskView) {
    ConnectedCamera camera("4c06");
    camera.set({"clock=20"});  // It takes its time to find a whiteboard.
    const std::vector<std::uint8_t> corners(36, 7);
    // told() gives each signal out once, so they are gathered over the repeated calls.
    QStringList told;
    camera->setVideoModeToCamera(VideoMode::WhiteBoard, corners);
    ASSERT_TRUE(eventually([&] { return (told += camera.told()).contains("enterWhiteBoardSuccess"); }));
    const PTZInfo whiteboard = saved(camera, 0, "Board").ptz_info;
    EXPECT_EQ(whiteboard.zoom, 0);

    camera->setVideoModeToCamera(VideoMode::DeskView);
    ASSERT_TRUE(eventually([&] { return camera->deskViewMode(); }));
    camera->setPitch(60);
    const PTZInfo desk = saved(camera, 1, "Desk").ptz_info;
    // The pitch is kept in tenths counted from 90: (60 - 90) * 10 = -300. It then moves to 20, so
    // that 60 has to come from the preset.
    EXPECT_EQ(desk.host_pitch, -300);
    camera->setPitch(20);

    // Empties the commands, so that the first one below comes from use().
    camera.settle();
    camera.commands();
    use(camera, whiteboard);
    // The 36 corner bytes kept in the preset go out in the same command as the mode.
    EXPECT_TRUE(camera.commands().first().startsWith("A2 0400" + QString("07").repeated(36)));
    EXPECT_TRUE(eventually([&] { return camera->whiteBoardMode(); }));
    use(camera, desk);
    EXPECT_EQ(camera->ptz().pitch(), 60);
    EXPECT_TRUE(
        eventually([&] { return camera->deskViewMode() && camera->modes().report().hostpitch == -300; }));

    camera.told();
    // Desk view has to count as left, and be told as such, as soon as the steps have ended.
    // Waiting for a report of the new mode could take forever.
    use(camera, {.video_mode = VideoMode::AutoFraming});
    EXPECT_FALSE(camera->deskViewMode());
    EXPECT_TRUE(camera.told().contains("deskViewModeChanged")) << "the camera may stay in its normal mode";
}

TEST(CameraPresets, AFailedReadOverwritesNothing) {
    ConnectedCamera camera("4c06");
    const platform::clock::Faster faster(10);
    // Door is now both in slot 0 of the camera and in the file.
    camera->presets().save({saved(camera, 0, "Door")});

    // The position can't be read, so the preset comes back invalid and no write goes out. Storing
    // it anyway would put a wrong position over the good one in slot 0.
    camera.set({"fail.A2=1"});
    camera.commands();
    EXPECT_FALSE(saved(camera, 0, "Door").valid);
    EXPECT_EQ(camera.commands(), QStringList());

    // Now the presets in the camera can't be read. Taken for an empty list, this would remove Door
    // from the file as if it had been deleted in the camera.
    camera.set({"fail.C28=1"});
    load(camera);
    EXPECT_THAT(names(savedPresets(camera)), ElementsAre("Door"))
        << "no answer doesn't mean that there is none";
    camera.set({"fail.C28=0"});
    load(camera);
    ASSERT_THAT(names(savedPresets(camera)), ElementsAre("Door"));
    // The effects are still the stored ones, so the preset was kept and not built anew from the
    // slot.
    EXPECT_EQ(savedPresets(camera)[0].virtual_camera_info.effects.beaty_name, "then");
}

TEST(CameraPresets, RefusedPositionsChangeNothing) {
    ConnectedCamera camera("4c06");
    const platform::clock::Faster faster(10);
    // The camera refuses to store the preset. It stays valid with the position that was read, but
    // has -1 in place of a slot.
    camera.set({"fail.C28=1"});
    const PresetSceneInfo door = saved(camera, 0, "Door");
    EXPECT_TRUE(door.valid);
    EXPECT_EQ(door.ptz_info.firmware_preset_id, -1);

    camera.set({"fail.A2=1"});
    // The refused step is known by its name. value(0) gives an empty string for an empty list, so
    // the comparison works even if nothing was refused.
    EXPECT_EQ(use(camera, {.video_mode = VideoMode::AutoFraming, .zoom = 300}).value(0), "ptz.control");
    camera.set({"fail.A2=0", "fail.C28=0"});
    // The zoom of 300 was not taken, so the shown zoom has to return to 1.
    EXPECT_TRUE(eventually([&] { return camera->ptz().zoom() == 1; }));
    camera->preview() = {.previewing = true, .vertical = true};
    camera.commands();
    use(camera, {.video_mode = VideoMode::DeskView});
    camera->setPrivacyModeChecked(true);
    camera.settle();
    camera.commands();
    // With privacy mode on, using a position leads to a question for the user and to no command.
    use(camera, {});
    EXPECT_EQ(camera.commands(), QStringList());
    EXPECT_TRUE(camera.told().contains("popupPrivacyConfirmation"));
}

TEST(CameraPresets, FollowTheCameraAndKeepWhatOnlyTheFileKnows) {
    ConnectedCamera camera("4c06");
    EXPECT_TRUE(camera->positions().storeInCamera(4, "Camera's own", {.yaw = 10}));
    EXPECT_TRUE(camera->positions().storeInCamera(1, "Renamed", {.yaw = 20, .zoom = 300}));
    EXPECT_TRUE(camera->link().vendor->SetCurrentPresetId(1));
    // Three different fates: the first names slot 0, which the camera no longer has, and goes. The
    // second takes its new name and position from slot 1. The third names no slot, so its absence
    // from the camera means nothing and it stays.
    camera->presets().save({preset(0, "Deleted in the camera", {.firmware_preset_id = 0}),
                            preset(1, "Before", {.firmware_preset_id = 1}),
                            preset(2, "Never in the camera")});

    const std::vector<PresetSceneInfo> scenes = load(camera).presets;
    // Presets of the camera come first in the order of their slots, 1 before 4, and those of the
    // file alone follow.
    ASSERT_THAT(names(scenes), ElementsAre("Renamed", "Camera's own", "Never in the camera"));
    EXPECT_EQ(scenes[0].ptz_info.yaw, 20);
    EXPECT_EQ(scenes[0].ptz_info.zoom, 300);
    EXPECT_TRUE(scenes[0].selected);
    // Slot 1 has a partner in the file and keeps its effects. Slot 4 has none, so it gets the
    // current effects and a default thumbnail.
    EXPECT_EQ(scenes[0].virtual_camera_info.effects.beaty_name, "then");
    EXPECT_EQ(scenes[1].virtual_camera_info.effects.beaty_name, "now");
    EXPECT_EQ(scenes[1].thumbnail, "qrc:/image/images/default_thumbnail.png");
    // Loading also writes the merged list back, so the next start finds the file in step with the
    // camera.
    EXPECT_EQ(names(savedPresets(camera)), names(scenes));
}

TEST(CameraPresets, OneDeletedWhileTheListIsReadStaysAway) {
    ConnectedCamera camera("4c06");
    CameraPresets& presets = camera->presets();
    const PresetSceneInfo desk = saved(camera, 1, "Desk");
    presets.save({saved(camera, 0, "Door"), desk});
    // The camera's list is asked for, and the deletion and the save follow without a wait. A list
    // read before the deletion could still hold Door, which must not come back through takeOwn().
    presets.follow();
    camera->monitor().perform({.steps = camera->positions().DeletePTZInfo(0)});
    presets.save({desk});
    camera.settle();
    const std::optional<OwnPresets> told = presets.takeOwn();
    ASSERT_TRUE(told);
    EXPECT_THAT(names(told->presets), ElementsAre("Desk"));
}

TEST(CameraPresets, AllComeBackInOrderFromTheCameraAlone) {
    ConnectedCamera camera("4c06");
    for (int slot = 0; slot < 10; ++slot)
        EXPECT_TRUE(camera->positions().storeInCamera(slot, QString::number(slot), {.yaw = slot - 5}));
    // With the file gone, names and order can come from the camera alone.
    QFile::remove(projectFile(camera));

    const std::vector<PresetSceneInfo> scenes = load(camera).presets;
    EXPECT_THAT(names(scenes), ElementsAre("0", "1", "2", "3", "4", "5", "6", "7", "8", "9"));
    // With less_equal, is_sorted also fails on equal neighbours, so the times have to rise
    // strictly. Equal times would leave the order of two presets open.
    EXPECT_TRUE(std::ranges::is_sorted(scenes, std::less_equal(), &PresetSceneInfo::create_time));
}

TEST(CameraPresets, OfAnOldFileAreToMoveIntoTheCamera) {
    ConnectedCamera camera("4c06");
    const QString old = PathHelper::GetPTZConfigFile(camera->serialNum());
    // The spaces and colons inside the quotes belong to the key names of the old form, so they
    // have to stay as they are.
    const QByteArray content = R"({"ptz_info": [
        {"id ": 0, "name ": "First", "pan ": 7200, "tilt ": -500, "zoom ": 150, "is_white_board: ": true},
        {"id ": 1, "name ": "Second", "yaw ": 30, "pitch ": -40, "hostptzx ": 5, "video_mode ": 4,
         "whiteboard_extend35: ": 7}]})";
    write(old, content);
    QFile::remove(projectFile(camera));
    // toStore lists the ids of presets that still need a slot in the camera.
    EXPECT_THAT(load(camera).toStore, ElementsAre(0, 1));

    const std::vector<PresetSceneInfo> scenes = savedPresets(camera);
    ASSERT_THAT(names(scenes), ElementsAre("First", "Second"));
    // Old pan and tilt are divided by 360: 7200 gives 20, and -500 gives -1.39, which becomes -1.
    EXPECT_EQ(scenes[0].ptz_info.yaw, 20);
    EXPECT_EQ(scenes[0].ptz_info.pitch, -1);
    // The first entry has no video_mode, and with is_white_board set to true it comes out as this
    // mode.
    EXPECT_EQ(scenes[0].ptz_info.video_mode, VideoMode::AutoTracking);
    EXPECT_EQ(scenes[1].ptz_info.whiteboard_extend[35], 7);
    EXPECT_EQ(scenes[1].virtual_camera_info.effects.beaty_name, "now");
    // The old file is read and otherwise left as it was, byte for byte.
    EXPECT_EQ(readAll(old), content);

    // Fills slot 0 as if the move had got that far. The next load has to go on with 1 alone and
    // not begin again.
    EXPECT_TRUE(camera->positions().storeInCamera(0, "First", scenes[0].ptz_info));
    EXPECT_THAT(load(camera).toStore, ElementsAre(1)) << "the camera was unplugged before it had this one";
}

TEST(CameraPresets, OfAnOldFileStayBesideThoseOfTheCamera) {
    ConnectedCamera camera("4c06");
    EXPECT_TRUE(camera->positions().storeInCamera(4, "Camera's own", {.yaw = 10}));
    write(PathHelper::GetPTZConfigFile(camera->serialNum()),
          R"({"ptz_info": [{"id ": 2, "name ": "Door"}]})");
    QFile::remove(projectFile(camera));
    load(camera);
    // A preset in the camera must not keep the old file from being read. The old ones come after
    // it.
    EXPECT_THAT(names(savedPresets(camera)), ElementsAre("Camera's own", "Door"));
}

TEST(CameraPresets, OfAnOldFileKeepTheirThumbnailsWhereIdsHadGaps) {
    ConnectedCamera camera("4c06");
    CameraPresets& presets = camera->presets();
    write(PathHelper::GetPTZConfigFile(camera->serialNum()), R"({"ptz_info": [
        {"id ": 0, "name ": "0"}, {"id ": 2, "name ": "2"}, {"id ": 5, "name ": "5"}]})");
    // Each picture holds its own id as text, so a mix-up shows as a wrong number.
    for (const char* id : {"0", "2", "5"})
        write(presets.ThumbnailPath(id), id);
    QFile::remove(projectFile(camera));
    for (const PresetSceneInfo& scene : load(camera).presets)
        EXPECT_TRUE(camera->positions().storeInCamera(scene.id, scene.name, scene.ptz_info));
    // Overwrites the picture under the old id 5. The preset named 5 must have its picture
    // elsewhere by now, or it would show this one.
    write(presets.ThumbnailPath("5"), "of a later preset with this id");

    const std::vector<PresetSceneInfo> scenes = load(camera).presets;  // As at the next start.
    ASSERT_THAT(names(scenes), ElementsAre("0", "2", "5"));
    for (const PresetSceneInfo& scene : scenes)
        EXPECT_EQ(readAll(scene.thumbnail).toStdString(), scene.name.toStdString());
}

TEST(CameraPresets, AnOldFileThatCouldNotBeReadIsReadNextTime) {
    ConnectedCamera camera("4c06");
    const QString old = PathHelper::GetPTZConfigFile(camera->serialNum());
    QFile::remove(projectFile(camera));
    ASSERT_TRUE(QDir().mkpath(old));  // Can't be opened, not even by root.
    // Writes a project file in the meantime. Its presence alone must not count as a sign that the
    // old file has been taken over.
    camera->presets().save(load(camera).presets);
    ASSERT_TRUE(QDir().rmdir(old));
    // Cut off in the middle, so it can be opened but not parsed. This too must leave the old file
    // to a later load.
    write(old, R"({"ptz_info": [{"id ": 0, "na)");
    load(camera);

    write(old, R"({"ptz_info": [{"id ": 0, "name ": "Door"}]})");
    load(camera);
    EXPECT_THAT(names(savedPresets(camera)), ElementsAre("Door"));
}

TEST(CameraPresets, KeepADamagedFile) {
    ConnectedCamera camera("4c04::v3.2.6.8_build0");
    // Without presets in the camera, the list below depends on the files alone.
    ASSERT_FALSE(camera->supportFirmwarePreset());
    // A text cut short, valid JSON of the wrong kind and an empty file are put aside one after the
    // other. Each gets a name of its own, so an earlier copy isn't overwritten.
    for (const auto& [damaged, kept] : {std::pair<QByteArray, QString>("{\"id\": \"KV", ".damaged"),
                                        {"[]", ".damaged2"},
                                        {"", ".damaged3"}}) {
        write(projectFile(camera), damaged);
        EXPECT_TRUE(load(camera).presets.empty());
        // Checked first because readAll() also gives an empty text for a missing file, which would
        // match the third case.
        ASSERT_TRUE(QFile::exists(projectFile(camera) + kept));
        EXPECT_EQ(readAll(projectFile(camera) + kept), damaged);
        EXPECT_TRUE(project_file::read(readAll(projectFile(camera)))) << "a new one takes its place";
    }
}

TEST(CameraPresets, HostPositionsSurviveTheCamera) {
    ConnectedCamera camera("4c05");
    // 49151 is three quarters of 65535. Read as a signed 16-bit number it is 49151 - 65536 =
    // -16385, and that is how the loaded preset has it.
    EXPECT_TRUE(camera->positions().storeInCamera(0, "Right", {.host_ptzx = 49151, .host_ptzy = 100}));
    const PTZInfo position = load(camera).presets.at(0).ptz_info;
    EXPECT_EQ(position.host_ptzx, -16385) << "as files have always had it";

    // Storing the negative number must lead to the same place: taken as unsigned it is 49151
    // again, and 49151 / 65535 is about 0.75.
    EXPECT_TRUE(camera->positions().storeInCamera(0, "New name", position));
    uvc::UVCPresetInfo stored;
    ASSERT_TRUE(camera->link().vendor->GetPresetInfo(stored));
    EXPECT_NEAR(stored.host_x, 0.75, 0.0001);
    use(camera, position);
    EXPECT_TRUE(eventually([&] { return camera->modes().report().host_x == 49151; }));
}

TEST(CameraPresets, AnOldFirstModelMovesStepByStep) {
    ConnectedCamera camera("4c01::v0.2.19.4_build1");
    // Here the first number is the pitch and the second the yaw, with 360 to one unit of a preset:
    // 7200 gives 20 and 3600 gives 10.
    ASSERT_TRUE(camera->link().vendor->SetPanTiltAbsolute(7200, 3600));
    const PTZInfo stored = saved(camera, 0, "Desk").ptz_info;
    EXPECT_EQ(stored.pitch, 20);
    EXPECT_EQ(stored.yaw, 10);

    camera->overheadShotClicked(CameraKorva::App);
    camera.settle();
    ASSERT_TRUE(camera->overheadShotMode());
    camera.commands();
    use(camera, stored);
    EXPECT_FALSE(camera->overheadShotMode()) << "it leaves this mode first";
    QStringList commands;
    // 201c0000 is 0x1c20 = 7200 and 100e0000 is 0x0e10 = 3600, the numbers set at the beginning.
    // The move may follow after the mode was left, so the commands are gathered over repeated
    // calls.
    EXPECT_TRUE(eventually([&] { return (commands += camera.commands()).contains("A26 201c0000100e0000"); }));

    const platform::clock::Faster faster(10);
    // On this model the position depends on A26. When that fails, the preset must not pass as
    // valid.
    camera.set({"fail.A26=1"});
    EXPECT_FALSE(saved(camera, 0, "Desk").valid);
}

TEST(ProjectFile, ReadsWhatItWrites) {
    PresetSceneInfo scene = preset(2, QString::fromUtf8("Tür"),
                                   {.video_mode = VideoMode::WhiteBoard, .yaw = -3, .host_ptzx = 0.5});
    scene.visible = true;
    scene.create_time = 1766743200123;
    scene.ptz_info.whiteboard_extend[7] = 200;
    // Curve values such as 0.25 and 0.5 have an exact float form, so they come back equal after
    // the way through the text.
    scene.image_info = {2, true, false, 33, {{0, 1}, {0.25, 0.5}, {1, 0}}};
    scene.virtual_camera_info = {.background = {.kind = USE_BACKGROUND_BLUR, .strength = 40},
                                 .background_id = 6,
                                 .enable_smart_whiteboard = true,
                                 .points = {{0.5, 0.25}},
                                 .effects = korva::vcam::everyPictureEffect()};
    scene.audio_capture_mode = 2;
    // Differs from the other by valid alone. The writer leaves such a preset out, so one comes
    // back from two.
    PresetSceneInfo unused = scene;
    unused.valid = false;
    const QByteArray text = project_file::write("KV1", {scene, unused});
    const auto read = project_file::read(text);
    // Compared ahead of the whole preset, so that a difference in the effects shows by itself.
    EXPECT_EQ(read.value().at(0).virtual_camera_info.effects, scene.virtual_camera_info.effects);
    EXPECT_EQ(read, std::vector{scene});
    // One key for each of the 36 bytes of one preset; 72 would mean that the unused one was
    // written too.
    EXPECT_EQ(text.count("whiteboard_extend"), 36);
    // The spelling of the keys is part of the format. With other names, files that are already
    // stored would lose these values.
    for (const char* part : {"\n    \"id\": \"KV1\"", "\"preset_scence_info\"", "\"backgroud_id\": 6",
                             "\"insensity\": 42", "\"whiteboard_extend7: \": 200"}) {
        EXPECT_TRUE(text.contains(part)) << part;
    }
}

TEST(ProjectFile, KeepsTheFormInWhichBackgroundsAreStored) {
    QJsonObject replacement{{"enable_background_replace", true},
                            {"enable_image_replace", true},
                            {"image_replace_path", "a.jpg"},
                            {"enable_video_replace", false},
                            {"video_replace_path", ""},
                            {"enable_chroma_key", true},
                            {"chroma_key_path", "a.jpg"},
                            {"backgroud_id", 5},
                            {"chroma_key_color", "#0000ff"},
                            {"similarity", 1},
                            {"smoothness", 2},
                            {"spill", 3},
                            {"edge_enhancement", 4}};
    QJsonObject blur{{"enable_blur", false}, {"blur_mode", 2}, {"blur_radius", 30}};
    // Both lambdas hold the objects by reference, so a change to replacement or blur further down
    // counts in the next call.
    const auto read = [&] {
        const QJsonObject info{{"background_replace_info", replacement}, {"blur_info", blur}};
        const QJsonArray scenes{QJsonObject{{"virtual_camera_info", info}}};
        return project_file::read(QJsonDocument(QJsonObject{{"preset_scence_info", scenes}}).toJson())
            .value();
    };
    const auto expectKept = [&](ControlType kind) {
        const std::vector<PresetSceneInfo> scenes = read();
        EXPECT_EQ(scenes[0].virtual_camera_info.background.kind, kind);
        const QJsonDocument written = QJsonDocument::fromJson(project_file::write("KV1", scenes));
        const QJsonValue info = written["preset_scence_info"][0]["virtual_camera_info"];
        // Whole objects are compared, so paths and numbers that belong to a kind not in use have
        // to survive as well.
        EXPECT_EQ(info["background_replace_info"], replacement);
        EXPECT_EQ(info["blur_info"], blur);
    };
    // The switches for image and chroma key are both on here, and chroma key wins.
    expectKept(USE_CHROMA_KEY);
    replacement["enable_chroma_key"] = false;
    replacement["chroma_key_path"] = "";
    expectKept(USE_BACKGROUND_REPLACE_IMAGE);
    blur["enable_blur"] = true;
    // With blur and image both switched on, blur wins. Just the kind is checked for this mixture,
    // not the written form.
    EXPECT_EQ(read()[0].virtual_camera_info.background.kind, USE_BACKGROUND_BLUR) << "of both";
    // The image's own switch and path stay set although replacement as a whole is off, and they
    // have to be written back like that.
    replacement["enable_background_replace"] = false;
    expectKept(USE_BACKGROUND_BLUR);
}

TEST(ProjectFile, MissingMembersAreEmpty) {
    // The 3 in the list isn't an object; it is skipped and doesn't make the whole text unreadable.
    const auto scenes = project_file::read(R"({"preset_scence_info": [3, {"id": 5,
        "image_info": {"exposure_curve": [{"x": 0.1}]}, "virtual_camera_info":
        {"smart_whiteboard_info": {"enable_smart_whiteboard": false, "points": [{"x": 1, "y": 1}]}}}]})");
    ASSERT_TRUE(scenes && scenes->size() == 1);
    const PresetSceneInfo& scene = scenes->front();
    EXPECT_EQ(scene.ptz_info.zoom, 0);
    EXPECT_FALSE(scene.image_info.enable_auto_focus);
    // The text has no template id, and the result is the 5 that the preset has as its own id.
    EXPECT_EQ(scene.image_info.image_template_id, 5);
    // The missing y becomes 0. The x passes through a float, so it differs from the double 0.1 and
    // has to be compared with 0.1F.
    EXPECT_EQ(scene.image_info.exposure_curve, QList<QPointF>({{0.1F, 0}})) << "points are that exact";
    // A missing mode is -1, so it can be told from a stored 0.
    EXPECT_EQ(scene.audio_direction_mode, -1);
    // The text does hold a point, but with the whiteboard switched off it is dropped.
    EXPECT_TRUE(scene.virtual_camera_info.points.isEmpty());
    EXPECT_TRUE(scene.valid && scene.visible);
}
