#include <gmock/gmock.h>

#include "desktop/meeting/detection/audio_session_monitor_impl.h"
#include "platform/system/clock.h"
#include "platform/system/process.h"
#include "support/caller.h"
#include "support/eventually.h"
#include "support/sound_server.h"

namespace {

using namespace Webcam;
using platform::AudioSession;
using platform::AudioSource;
using testing::ElementsAre;

/// A monitor on a system whose sessions the test says.
class SessionMonitor : public testing::Test {
protected:
    struct System : platform::AudioSessions {
        explicit System(SessionMonitor& test) : test(test) { ++test.systems; }
        ~System() override { --test.systems; }
        std::vector<AudioSession> list() override {
            const std::lock_guard lock(test.mutex);
            ++test.reads;
            return test.sessions;
        }
        SessionMonitor& test;
    };

    SessionMonitor() {
        monitor.SetSessionsChangedCallback([this](bool anyActive) {
            EXPECT_EQ(anyActive, std::ranges::any_of(monitor.GetSessions(), &AudioSessionInfo::active));
            const std::lock_guard lock(mutex);
            told.push_back(anyActive);
        });
    }

    void setSessions(std::vector<AudioSession> now) {
        const std::lock_guard lock(mutex);
        sessions = std::move(now);
    }

    /// What the callback was told until the monitor has polled these sessions and dealt with them.
    std::vector<bool> toldOf(std::vector<AudioSession> now) {
        setSessions(std::move(now));
        const int before = reads;
        EXPECT_TRUE(eventually([&] { return reads > before + 2; }));
        const std::lock_guard lock(mutex);
        return std::exchange(told, {});
    }

    static AudioSession own(const char* device, bool active,
                            AudioSource endpoint = AudioSource::Loudspeaker) {
        return {.identifier = device,
                .processId = platform::ownProcessId(),
                .endpoint = endpoint,
                .deviceName = device,
                .active = active};
    }

    const platform::clock::Faster faster{200};
    std::mutex mutex;
    std::vector<AudioSession> sessions;
    std::vector<bool> told;
    std::atomic<int> reads = 0;
    int systems = 0;
    bool canOpen = true;
    AudioSessionMonitorImpl monitor{[this](auto, platform::DeviceResult& failure) {
        failure = platform::device_result::kFailed;
        return canOpen ? std::make_unique<System>(*this) : nullptr;
    }};
};

TEST_F(SessionMonitor, TellsOnlyWhenASessionComesGoesStartsOrStops) {
    ASSERT_TRUE(monitor.Start());
    EXPECT_THAT(toldOf({}), ElementsAre());
    EXPECT_THAT(toldOf({own("A", false)}), ElementsAre(false));
    EXPECT_THAT(toldOf({own("A", true)}), ElementsAre(true));
    AudioSession renamed = own("A", true);
    renamed.deviceName.reset();
    EXPECT_THAT(toldOf({renamed}), ElementsAre());
    EXPECT_EQ(monitor.GetSessions().value("A" + QString::number(platform::ownProcessId())).deviceName,
              "Unknown");
    EXPECT_THAT(toldOf({own("B", true)}), ElementsAre(true));
    EXPECT_THAT(toldOf({}), ElementsAre(false));
}

TEST_F(SessionMonitor, KeepsOnlyTheWantedProgramsAndDevices) {
    const std::vector<AudioSession> all = {
        own("USB Speaker", true),
        own("usb speaker", true),
        {.identifier = "system", .processId = 0, .deviceName = "USB"},
        {.identifier = "gone", .processId = 0x7FFFFFFF, .deviceName = "USB"}};
    ASSERT_TRUE(monitor.Start());
    toldOf(all);
    EXPECT_EQ(monitor.GetSessions().size(), 3);
    EXPECT_EQ(monitor.GetSessions().value("gone2147483647").processPath, "Unknown");

    monitor.SetTargetProcesses({"TEST_Meeting_Surroundings.exe", "Unknown"}, "USB");
    toldOf(all);
    EXPECT_THAT(monitor.GetSessions().keys(),
                ElementsAre("USB Speaker" + QString::number(platform::ownProcessId())));
}

TEST_F(SessionMonitor, KeepsItsListWhilePaused) {
    ASSERT_TRUE(monitor.Start());
    toldOf({own("A", true)});
    monitor.Pause();
    setSessions({});
    platform::clock::sleep(std::chrono::seconds(20));
    EXPECT_EQ(monitor.GetSessions().size(), 1);
    setSessions({own("A", true)});
    monitor.Resume();
    EXPECT_THAT(toldOf({own("A", true)}), ElementsAre());
}

TEST_F(SessionMonitor, StartsAgainAfterAFailureAndAfterAStop) {
    monitor.Stop();
    canOpen = false;
    testing::internal::CaptureStderr();
    EXPECT_FALSE(monitor.Start());
    EXPECT_FALSE(monitor.Start());
    EXPECT_THAT(testing::internal::GetCapturedStderr(), testing::HasSubstr("fail hr=0x80004005\n"));
    canOpen = true;
    for (int round = 0; round < 2; ++round) {
        EXPECT_TRUE(monitor.Start() && monitor.Start());
        EXPECT_EQ(systems, 1);
        EXPECT_THAT(toldOf({own("A", true)}), ElementsAre(true));
        monitor.Stop();
        EXPECT_EQ(systems, 0);
        EXPECT_TRUE(monitor.GetSessions().isEmpty());
    }
}

QStringList directionsIn(const IAudioSessionMonitor& monitor) {
    QStringList directions;
    for (const AudioSessionInfo& session : monitor.GetSessions())
        directions << session.direction;
    directions.sort();
    return directions;
}

TEST(RealSessions, AreHeardOfAtOnce) {
    const ScratchPc pc;
    const SoundServer server(pc);
    const auto file = pc.folder() / "Caller-bin";
    const Caller otherProgram(pc.folder() / "jukebox", {"--playback", "/dev/zero"});
    const Caller plays(file, {"--playback", "/dev/zero"});
    for (const char* name : {"jukebox", "Caller-bin"})
        ASSERT_TRUE(eventually(
            [&] { return SoundServer::control("list sink-inputs").find(name) != std::string::npos; }));

    const platform::clock::Faster neverPolls(1e-3);
    AudioSessionMonitorImpl monitor;
    monitor.SetTargetProcesses({"caller.exe"}, "");
    ASSERT_TRUE(monitor.Start());
    ASSERT_TRUE(eventually([&] { return directionsIn(monitor) == QStringList{"Render"}; }));
    const AudioSessionInfo session = monitor.GetSessions().values().front();
    EXPECT_EQ(session.pid, plays.id());
    EXPECT_EQ(session.processPath.toStdString(), file);
    EXPECT_EQ(session.windowTitle, "Unknown");
    EXPECT_TRUE(session.active);
    {
        const Caller records(file, {"--record", "/dev/null"});
        EXPECT_TRUE(eventually([&] { return directionsIn(monitor) == QStringList{"Capture", "Render"}; }));
        server.unplugMicrophone();
        // The server moves the stream to what is left: a loudspeaker's monitor, which is no microphone.
        EXPECT_TRUE(eventually([&] { return !directionsIn(monitor).contains("Capture"); }));
    }
    EXPECT_TRUE(eventually([&] { return directionsIn(monitor) == QStringList{"Render"}; }));
}

TEST(RealSessions, AreFoundOnAServerThatStartsLateOrAnew) {
    const ScratchPc pc;
    const platform::clock::Faster faster(50);
    setenv("PULSE_SERVER", ("unix:" + (pc.folder() / "sound-server").string()).c_str(), 1);
    AudioSessionMonitorImpl monitor;
    monitor.SetTargetProcesses({"caller.exe"}, "");
    ASSERT_TRUE(monitor.Start());
    for (int round = 0; round < 2; ++round) {
        EXPECT_TRUE(eventually([&] { return monitor.GetSessions().isEmpty(); }));
        const SoundServer server(pc);
        const Caller plays(pc.folder() / "Caller.exe", {"--playback", "/dev/zero"});
        EXPECT_TRUE(eventually([&] { return directionsIn(monitor) == QStringList{"Render"}; }));
    }
}

}  // namespace
