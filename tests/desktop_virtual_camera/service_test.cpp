#include <QSignalSpy>

#include "desk.h"
#include "desktop/common/path_helper.h"
#include "desktop/virtual_camera/hand_over/alg_fps_monitor.h"
#include "platform/system/clock.h"
#include "vcam/pipe_exchange.h"
#include "vcam/virtual_camera_message.pb.h"

using namespace Webcam;
using namespace std::chrono_literals;
using Installation = VirtualCamInstallZeruzezera;

namespace {

class SetupRuns : public testing::Test {
protected:
    /// A shell script in the place of the setup program.
    SetupProgram script(const std::string& commands) const {
        pc.write("setup", "#!/bin/sh\n" + commands + "\n");
        std::filesystem::permissions(pc.folder() / "setup", std::filesystem::perms::owner_all);
        return SetupProgram(pc.folder() / "setup");
    }

    ScratchPc pc;
    // Not handed to the objects under test: a test sees their changes here because both reach the
    // same store.
    AppSettings settings;
};

TEST(VcamClient, TellsTheServicesStatusAndItsAbsence) {
    const ScratchPc pc;
    const platform::clock::Faster faster(20);
    const VcamClient client;
    QStringList told;
    // Destroyed before told and client, which cuts the connections while the list they write to
    // still exists. As the context object it also makes the lambdas run in the test's thread, so
    // told needs no lock.
    QObject receiver;
    QObject::connect(&client, &VcamClient::notifyVirtualNoRunning, &receiver, [&] { told += "none"; });
    QObject::connect(&client, &VcamClient::updateOverlayStatus, &receiver,
                     [&](const QString& text) { told += text; });
    QObject::connect(&client, &VcamClient::cameraResolutionChanged, &receiver,
                     [&](int width) { told += QString::number(width); });
    QObject::connect(&client, &VcamClient::requestOpenVirtualCamera, &receiver,
                     [&](const QString& name, bool occupied, bool opened) {
                         told += QString("%1 %2 %3").arg(name).arg(occupied).arg(opened);
                     });
    ASSERT_TRUE(eventually([&] { return told.contains("none"); }));

    const ServedPipe service(korva::vcam::kStatusPipe, [](const std::string&) {
        return statusReply("device_occupied: true overlay_status { id: 7 }");
    });
    // indexOf gives -1 while the width is missing, so the size test alone would pass with two
    // entries; contains rules that out. With the width at index 2, five entries are needed, so
    // that the two after it exist.
    ASSERT_TRUE(eventually([&] { return told.size() > told.indexOf("3840") + 2 && told.contains("3840"); }));
    EXPECT_EQ(told.mid(told.indexOf("3840") + 1, 2),
              QStringList({"cam 1 0", R"([{"finished":false,"id":7}])"}));
}

std::string controlReply(MessageErrorCode result = CODE_SUCCESS) {
    CameraMessageResponse reply;
    reply.set_type(CONTROL_REPLY);
    reply.set_error_code(result);
    return reply.SerializeAsString();
}

TEST(VcamClient, LetsOnlyWhatReadsTheParameterFileWaitForIt) {
    const ScratchPc pc;
    std::mutex mutex;
    QStringList story;
    const auto tell = [&](const QString& event) {
        const std::lock_guard lock(mutex);
        story += event;
    };
    const ServedPipe service(korva::vcam::kControlPipe, [&](const std::string& request) {
        CameraMessageRequest message;
        EXPECT_TRUE(message.ParseFromString(request));
        const auto type = message.control_type().type();
        tell(QString::fromStdString(ControlType_Name(type)));
        return type == USE_NORMAL ? controlReply(CODE_ERROR) : controlReply();
    });
    VcamClient client([&] { tell("file"); });
    for (const ControlType type : {USE_BACKGROUND_BLUR, SWITCH_DEVICE, USE_NORMAL, USE_CHROMA_KEY}) {
        CameraControl control;
        control.set_type(type);
        client.PushCameraControl(std::make_shared<CameraControl>(control));
    }
    // The callback comes before SWITCH_DEVICE and before the repeat of a failed control, not
    // before the first sending of the others. USE_NORMAL fails twice, gets one repeat and then
    // makes way for USE_CHROMA_KEY.
    const QStringList expected{"USE_BACKGROUND_BLUR", "file",          "SWITCH_DEVICE", "USE_NORMAL", "file",
                               "USE_NORMAL",          "USE_CHROMA_KEY"};
    EXPECT_TRUE(eventually([&] {
        const std::lock_guard lock(mutex);
        return story == expected;
    })) << story.join(' ').toStdString();
}

TEST(VcamClient, LetsARecordingWaitForTheNextService) {
    const ScratchPc pc;
    VcamClient client;
    const QSignalSpy shown(&client, &VcamClient::effectsShown);
    const QSignalSpy absent(&client, &VcamClient::notifyVirtualNoRunning);
    client.awaitEffects(1);
    ASSERT_TRUE(eventually([&] { return absent.size() == 2; }));
    EXPECT_TRUE(shown.isEmpty()) << "the preview may still have the room";
    const ServedPipe service(korva::vcam::kControlPipe, [](const std::string&) { return controlReply(); });
    EXPECT_TRUE(eventually([&] { return shown.size() == 1; }));
}

TEST(VcamClient, SendsOnWhileARecordingWaitsForItsEffects) {
    const ScratchPc pc;
    const auto question = platform::PipeServerEnd::create(korva::vcam::kControlPipe);
    VcamClient client;
    const QSignalSpy shown(&client, &VcamClient::effectsShown);
    client.awaitEffects(1);
    ASSERT_TRUE(question->accept());
    // Created after the first accept, so the connection on question belongs to awaitEffects and
    // the one here to the pushed control. This one gets no reply, and the effects have to be shown
    // all the same.
    const auto control = platform::PipeServerEnd::create(korva::vcam::kControlPipe);
    client.PushCameraControl(std::make_shared<CameraControl>());
    ASSERT_TRUE(control->accept());
    const std::string reply = controlReply();
    ASSERT_TRUE(question->write(std::as_bytes(std::span(reply)))) << "the recording has given up before";
    EXPECT_TRUE(eventually([&] { return shown.size() == 1; }));
}

TEST(VcamClient, EndsWithoutWaitingForAHungService) {
    const ScratchPc pc;
    const auto control = platform::PipeServerEnd::create(korva::vcam::kControlPipe);
    const auto status = platform::PipeServerEnd::create(korva::vcam::kStatusPipe);
    // The optional lets reset run the destructor at a chosen moment, so that it can be timed.
    std::optional<VcamClient> client(std::in_place);
    client->PushCameraControl(std::make_shared<CameraControl>());
    // Both connections stand before the clock starts, and neither pipe answers, so the client is
    // destroyed with its replies outstanding.
    ASSERT_TRUE(control->accept() && status->accept());
    const auto start = std::chrono::steady_clock::now();
    client.reset();
    EXPECT_LT(std::chrono::steady_clock::now() - start, 10s) << "a reply is awaited for 20 s";
}

TEST_F(SetupRuns, InstallsForACameraUnlessTheUserHasRemovedIt) {
    Installation installation{SetupProgram()};
    QSignalSpy installed(&installation, &Installation::virtualCameraInstallStatus);
    QSignalSpy removed(&installation, &Installation::virtualCameraUnInstallStatus);
    installation.prepareFor(true);
    installation.prepareFor(true);
    ASSERT_TRUE(eventually([&] { return installation.hasVirtualCamera(); }));
    installation.unInstallVcam();
    ASSERT_TRUE(eventually([&] { return !removed.isEmpty(); }));
    EXPECT_TRUE(settings.userUnInstallVcam());
    installation.prepareFor(true);
    installation.unInstallVcam();  // Runs after whatever was started before.
    ASSERT_TRUE(eventually([&] { return removed.size() == 2; }));
    // Had the third prepareFor started an installation, it would have run before the second
    // removal and made this 2.
    EXPECT_EQ(installed.size(), 1);
}

TEST_F(SetupRuns, BelievesTheDeviceListAndNotTheExitCode) {
    Installation installation(script("exit 1"));
    QSignalSpy failed(&installation, &Installation::virtualCameraInstallFailed);
    installation.installVcam();
    // The script adds no camera, and the attempt leaves the same setting as a removal by the user.
    // The failure is counted as soon as that is seen, so its signal must not come later.
    EXPECT_TRUE(eventually([&] { return settings.userUnInstallVcam(); }));
    EXPECT_EQ(failed.size(), 1);
    EXPECT_FALSE(installation.hasVirtualCamera());
}

TEST_F(SetupRuns, AVulkanTestThatHangsHoldsNothingUpAndCountsAsFailed) {
    const platform::clock::Faster faster(100);
    // exec puts sleep in the place of the shell, so ending the process ends the sleep too and
    // leaves no child behind.
    const Installation installation(script("exec sleep 100"));
    EXPECT_TRUE(installation.supportVulkan());
    EXPECT_TRUE(eventually([&] { return !installation.supportVulkan(); }));
}

TEST_F(SetupRuns, TheModelsArePreparedWithoutAnyArgument) {
    const std::filesystem::path file = pc.folder() / "arguments";
    // Runs with arguments leave no trace; the file appears once the script is started with none.
    Installation installation(script("[ $# -gt 0 ] || touch " + file.string()));
    installation.prepareModels(0s);
    EXPECT_TRUE(eventually([&] { return std::filesystem::exists(file); }));
}

TEST_F(SetupRuns, TheBlurIsMeasuredOnceForEachSetOfCards) {
    const auto useCard = [&](const std::string& card) {
        pc.write("pc/facts.json", R"({"graphicsAdapters": [{"description": ")" + card + R"("}]})");
    };
    const std::filesystem::path file = PathHelper::GetBokehTestResultFile().toStdString();
    // The redirection in the script creates the file but not its folder.
    std::filesystem::create_directories(file.parent_path());
    const SetupProgram setup = script(
        R"(echo '{"cards": ["A"], "restult": {"1080": {"fps": 99}, "4k": {"fps": 3}}}' > )" + file.string());
    useCard("A");
    BackgroundBlurViewModel blur(setup);
    EXPECT_TRUE(blur.needBokehTest() && blur.bokehEnabled() && !blur.supportBokeh());
    blur.amdBokehTest();
    ASSERT_TRUE(QSignalSpy(&blur, &BackgroundBlurViewModel::bokehTestResultChanged).wait(20000));
    EXPECT_TRUE(blur.bokehEnabled());
    // One result holds both sizes: 99 fps is enough for 1080, 3 fps is too few for 4k.
    blur.setPreviewIs4k(true);
    EXPECT_FALSE(blur.bokehEnabled());
    EXPECT_EQ(blur.bokehToolTip(), "amd_not_support_4k_bokeh_desc");
    EXPECT_TRUE(BackgroundBlurViewModel(setup).supportBokeh());
    // The stored result names card A alone, so it doesn't count for B.
    useCard("B");
    EXPECT_TRUE(BackgroundBlurViewModel(setup).needBokehTest());
}

TEST(AlgFpsMonitor, EightLowReadingsInARowBringThePrompt) {
    const ScratchPc pc;
    AppSettings settings;
    AlgFpsMonitor monitor([] { return true; });
    QSignalSpy prompts(&monitor, &AlgFpsMonitor::lowFpsDetected);
    const auto read = [&](int fps, int times) {
        for (int time = 0; time < times; ++time) {
            // One reading and two timeouts: if the second counted, four readings would already
            // reach eight.
            monitor.setFps(fps);
            monitor.onTimeout();
            monitor.onTimeout();  // Without a fresh reading it neither counts nor resets.
        }
    };
    read(11, 7);
    read(12, 1);
    read(11, 7);
    // Fourteen low readings by now, but the 12 between them has started the count again.
    EXPECT_EQ(prompts.size(), 0);
    // The first of these is the eighth in a row and prompts; the other seven bring no second
    // prompt.
    read(11, 8);
    EXPECT_EQ(prompts.size(), 1);
    settings.setIgnoreFPSToLowTip();
    read(11, 8);
    EXPECT_EQ(prompts.size(), 1);
}

}  // namespace
