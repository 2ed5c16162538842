/*
 * Sends heartbeats, resolution changes and the client's farewell to the service over the control
 * pipe. All pass through SetCameraParam, which adds the sender's identity, waits for the reply and
 * notes in serviceHangs_ whether the service failed to answer in time. ClientClosed reads that
 * note.
 */
#include "source_filter/pipe_client.h"

#include <cerrno>

#include "foundation/log.h"
#include "platform/system/clock.h"
#include "platform/system/process.h"
#include "source_filter/client_log.h"
#include "vcam/pipe_exchange.h"
#include "vcam/virtual_camera_message.pb.h"

namespace korva::vcam {
namespace {

/// For all but a change of resolution. The slowest of those answers, to the last client's end, takes 3 s.
constexpr std::chrono::seconds kReplyWait{10};

CameraMessageRequest newControl(ControlType type) {
    CameraMessageRequest request;
    request.set_type(CONTROL);
    request.mutable_control_type()->set_type(type);
    return request;
}

}  // namespace

PipeClient::~PipeClient() {
    LOG_I() << "PipeClient::~PipeClient";
}

bool PipeClient::SendHeartbeat(const std::stop_token& stop) {
    CameraMessageRequest request;
    request.set_type(HEART_BEAT);
    request.set_reserved(GetHostProcessName());
    return SetCameraParam(request, kReplyWait, stop);
}

bool PipeClient::ClientClosed() {
    LOG_I() << "ClientClosed was called";
    CameraMessageRequest request = newControl(SHUTDOWN_SERVICE);
    // With serviceHangs_ set, nothing is sent and the result is false.
    return !serviceHangs_ && SetCameraParam(request, kReplyWait);
}

bool PipeClient::requestResolution(const VirtualCameraMode& mode) {
    CameraMessageRequest request = newControl(CHANGE_RESOLUTION);
    CameraControl& control = *request.mutable_control_type();
    control.set_res_width(mode.width);
    control.set_res_height(mode.height);
    control.set_frame_rate(mode.framerate);
    // This reply comes only with the first picture of the new size, so it gets a longer limit than
    // kReplyWait.
    return SetCameraParam(request, kLongestReply);
}

bool PipeClient::SetCameraParam(CameraMessageRequest& request, std::chrono::seconds replyWait,
                                const std::stop_token& stop) {
    using End = ExchangeResult::End;
    // Process and thread together, such as 4711-4715, make each calling thread a client of its
    // own.
    request.set_pid(std::to_string(platform::ownProcessId()) + "-" + std::to_string(platform::ownThreadId()));
    CameraMessageResponse reply;
    // Rounded up, so that a fraction of a millisecond never shortens the wait.
    const auto wait = std::chrono::ceil<std::chrono::milliseconds>(platform::clock::onMachine(replyWait));
    const ExchangeResult result = Exchange(kControlPipe, request, reply, stop, wait);
    // A cancelled exchange says nothing about the service, so the note of the request before it
    // stays.
    if (result.end == End::Cancelled) return false;
    // Any other end clears the note, even a failed one.
    serviceHangs_ = result.end == End::Busy || result.error == ETIMEDOUT;
    // No error is logged here, as a missing service is an ordinary case for the heartbeat.
    if (result.serviceIsGone()) return false;
    if (result.end == End::NotRead) {
        LOG_E() << "ReadFile from pipe failed. GLE= " << result.error;
    } else if (!result) {
        LOG_E() << result.text();
    }
    return static_cast<bool>(result);
}

}  // namespace korva::vcam
