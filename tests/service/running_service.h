#pragma once

#include <chrono>
#include <optional>
#include <string>
#include <thread>

#include <gtest/gtest.h>

#include "platform/system/folders.h"
#include "platform/system/process.h"
#include "support/eventually.h"
#include "vcam/pipe_exchange.h"
#include "vcam/virtual_camera_message.pb.h"
#include "vcam/whiteboard_file.h"

/// The real VcamService on the PC of the test's ScratchPc, with one client that keeps it alive.
class RunningService {
public:
    explicit RunningService(std::vector<std::string> arguments = {"1920", "1080", "30.000000"},
                            const std::filesystem::path& folder = platform::folders::program())
        : process_(
              *platform::ChildProcess::start({folder / "VcamService", std::move(arguments), {}, false})) {}
    ~RunningService() {
        stopBeating();
        process_.kill();
        int exitCode = 0;
        process_.wait(std::chrono::seconds(20), exitCode);
    }

    /// Returns when the service has answered the first heartbeat.
    void beat() {
        ASSERT_TRUE(eventually([this] { return sendBeat(); }));
        beats_ = std::jthread([this](std::stop_token stop) {
            for (int i = 0; !stop.stop_requested(); ++i) {
                if (i % 50 == 0) sendBeat();
                std::this_thread::sleep_for(std::chrono::milliseconds(10));
            }
        });
    }
    void stopBeating() { beats_ = {}; }
    void kill() { process_.kill(); }
    std::uint32_t processId() const { return process_.id(); }

    /// Nothing when it still runs after this time.
    std::optional<int> exitCode(std::chrono::seconds time = std::chrono::seconds(20)) {
        int code = 0;
        if (process_.wait(time, code) != platform::ProcessWait::Exited) return std::nullopt;
        return code;
    }

    static CameraMessageRequest request(MessageType type) {
        CameraMessageRequest request;
        request.set_type(type);
        request.set_pid(std::to_string(platform::ownProcessId()));
        return request;
    }

    static CameraStatus status() {
        CameraMessageResponse reply;
        std::ignore = korva::vcam::Exchange(korva::vcam::kStatusPipe, request(QUERY_CAMERA), reply);
        return reply.status();
    }

    /// The mean of what the service counts in each second of this time.
    static double picturesASecond(std::chrono::seconds time) {
        double pictures = 0;
        for (auto left = time.count(); left > 0; --left) {
            std::this_thread::sleep_for(std::chrono::seconds(1));
            pictures += status().alg_fps();
        }
        return pictures / static_cast<double>(time.count());
    }

    /// Returns the reply's error code. Only older programs name no camera.
    static MessageErrorCode control(ControlType type, ControlParamType paramType = None,
                                    const std::string& param = {}, const std::string& camera = {}) {
        CameraMessageRequest message = request(CONTROL);
        message.mutable_control_type()->set_type(type);
        message.mutable_control_type()->set_param_type(paramType);
        message.mutable_control_type()->set_param(param);
        if (!camera.empty()) message.mutable_control_type()->set_device_name(camera);
        return send(message);
    }

    /// The whole picture counts as the board. Returns the file that tells so.
    static std::string showBoard(const std::string& camera = {}) {
        const auto file = korva::vcam::WhiteboardFileOf("any");
        EXPECT_TRUE(
            korva::vcam::WriteWhiteboardFile(file, {.rectangles = {{{0, 0}, {1, 0}, {1, 1}, {0, 1}}}}));
        EXPECT_EQ(control(USE_SMART_WHITEBOARD, WHITEBOARD_JSON_PATH, file, camera), CODE_SUCCESS);
        return file;
    }

    static MessageErrorCode changeResolution(int width, int height, float rate) {
        CameraMessageRequest message = request(CONTROL);
        message.mutable_control_type()->set_type(CHANGE_RESOLUTION);
        message.mutable_control_type()->set_res_width(width);
        message.mutable_control_type()->set_res_height(height);
        message.mutable_control_type()->set_frame_rate(rate);
        return send(message);
    }

private:
    static MessageErrorCode send(const CameraMessageRequest& message) {
        CameraMessageResponse reply;
        const auto result = korva::vcam::Exchange(korva::vcam::kControlPipe, message, reply);
        EXPECT_TRUE(result) << result.text();
        EXPECT_EQ(reply.type(), CONTROL_REPLY);
        return reply.error_code();
    }

    static bool sendBeat() {
        CameraMessageResponse reply;
        return static_cast<bool>(
            korva::vcam::Exchange(korva::vcam::kControlPipe, request(HEART_BEAT), reply));
    }

    platform::ChildProcess process_;
    std::jthread beats_;
};
