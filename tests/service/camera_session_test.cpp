#include "service/session/camera_session.h"

#include <thread>

#include <gtest/gtest.h>

#include "platform/system/clock.h"
#include "platform/system/message_pipe.h"
#include "service/control/pipe_server.h"
#include "service/control/status_pipe_server.h"
#include "service/running_service.h"
#include "support/camsim.h"
#include "support/scratch_pc.h"

using namespace korva::vcam;
using namespace std::chrono_literals;

namespace {

/// A session on a PC without any camera.
class CameraSessionTest : public testing::Test {
protected:
    ScratchPc pc;
    CameraSession session{VideoResolution{}, {}};
};

TEST_F(CameraSessionTest, DoesntForgetAnExitThatCameFirst) {
    session.Exit();
    session.OpenVideoStream();  // Returns at once.
    EXPECT_TRUE(session.SyncExitService());
    session.AllowRun();
    std::jthread run([&] { session.OpenVideoStream(); });
    EXPECT_TRUE(session.SyncExitService());
}

TEST_F(CameraSessionTest, HasEndedOnlyWhenItsCameraIsClosed) {
    const Camsim camera;
    std::jthread run([&] { session.OpenVideoStream(); });
    ASSERT_TRUE(eventually([&] { return session.GetCameraStatus().opened; }));
    session.Exit();
    EXPECT_TRUE(session.SyncExitService());
}

TEST_F(CameraSessionTest, TellsWhenNoPictureComes) {
    const platform::clock::Faster faster(20);
    std::jthread run([&] { session.OpenVideoStream(); });
    const VideoResolution request{1280, 720, 30};
    const auto start = platform::clock::now();
    EXPECT_FALSE(session.SyncResetCamParam(request));
    EXPECT_GE(platform::clock::now() - start, 8s);
    EXPECT_TRUE(session.SyncResetCamParam(request));  // Nothing to change any more.
    EXPECT_TRUE(session.SyncExitService());
}

class StatusPipe : public CameraSessionTest {
protected:
    static std::unique_ptr<platform::PipeClient> connect() {
        return platform::PipeClient::open(kStatusPipe).client;
    }
    static void send(platform::PipeClient& client, MessageType type) {
        const std::string message = RunningService::request(type).SerializeAsString();
        ASSERT_TRUE(client.write(std::as_bytes(std::span(message))));
    }
    static std::optional<CameraMessageResponse> receive(platform::PipeClient& client) {
        std::array<std::byte, platform::kPipeMessageLimit> buffer;
        const auto read = client.read(buffer, 60s);
        CameraMessageResponse response;
        if (!read || !response.ParseFromArray(buffer.data(), static_cast<int>(read.size)))
            return std::nullopt;
        return response;
    }

    StatusPipeServer server{session, [](const std::string& process) {
                                return process == std::to_string(platform::ownProcessId());
                            }};
};

TEST_F(StatusPipe, AnswersClientsThatTakeTheirTime) {
    const auto slow = connect();
    const auto other = connect();
    ASSERT_TRUE(slow && other);
    send(*other, HEART_BEAT);
    std::this_thread::sleep_for(50ms);
    EXPECT_FALSE(receive(*other));  // Only status here.
    send(*slow, QUERY_CAMERA);
    std::this_thread::sleep_for(50ms);
    const auto response = receive(*slow);
    ASSERT_TRUE(response);
    EXPECT_EQ(response->status().type(), USE_NORMAL);
    EXPECT_EQ(response->status().resolution(), -1);
    EXPECT_EQ(response->status().device_name(), "");
    EXPECT_TRUE(response->status().used_by_others());
    std::array<std::byte, 8> more;
    EXPECT_EQ(slow->read(more, 60s).status, platform::PipeStatus::Closed);
}

TEST_F(StatusPipe, ServesTenAtATime) {
    std::vector<std::unique_ptr<platform::PipeClient>> clients;
    for (int i = 0; i < 10; ++i) {
        clients.push_back(connect());
        ASSERT_TRUE(clients.back()) << i;
    }
    EXPECT_EQ(platform::PipeClient::open(kStatusPipe).status, platform::PipeStatus::Busy);
    clients.front().reset();
    EXPECT_EQ(platform::PipeClient::waitFree(kStatusPipe, 60s), platform::PipeStatus::Ok);
}

TEST(CameraSession, TakesNoDeviceWithoutAPathForItsCamera) {
    const auto found = ResolveStreamDevice({{"other", ""}, {"ours", "usb#1"}}, "@device:usb#1");
    EXPECT_EQ(found.value().name, "ours");
}

TEST(CameraSession, LosesNoneOfTwoControlsAtATime) {
    const ScratchPc pc;
    CameraSession session({1280, 720, 30}, {});
    const PipeServer server(session);
    for (int value = 1; value <= 100; ++value) {
        std::jthread other(
            [&] { RunningService::control(USE_CHROMA_KEY, CHROMA_KEY_SPILL, std::to_string(value)); });
        RunningService::control(USE_CHROMA_KEY, CHROMA_KEY_SMOOTHNESS, std::to_string(value));
        other.join();
        const ChromaKeyConfig key = session.GetConfig().background.key;
        ASSERT_EQ(std::pair(key.spill, key.smoothness), std::pair(value, value));
    }
}

}  // namespace
