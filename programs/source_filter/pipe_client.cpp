#include "source_filter/pipe_client.h"

#include "foundation/log.h"
#include "platform/system/process.h"
#include "source_filter/client_log.h"
#include "vcam/pipe_exchange.h"
#include "vcam/virtual_camera_message.pb.h"

namespace korva::vcam {
namespace {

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

bool PipeClient::SendHeartbeat() const {
    CameraMessageRequest request;
    request.set_type(HEART_BEAT);
    request.set_reserved(GetHostProcessName());
    return SetCameraParam(request);
}

bool PipeClient::ClientClosed() const {
    LOG_I() << "ClientClosed was called";
    CameraMessageRequest request = newControl(SHUTDOWN_SERVICE);
    return SetCameraParam(request);
}

bool PipeClient::requestResolution(const VirtualCameraMode& mode) const {
    CameraMessageRequest request = newControl(CHANGE_RESOLUTION);
    CameraControl& control = *request.mutable_control_type();
    control.set_res_width(mode.width);
    control.set_res_height(mode.height);
    control.set_frame_rate(mode.framerate);
    return SetCameraParam(request);
}

bool PipeClient::SetCameraParam(CameraMessageRequest& request) {
    using End = ExchangeResult::End;
    request.set_pid(std::to_string(platform::ownProcessId()) + "-" + std::to_string(platform::ownThreadId()));
    CameraMessageResponse reply;
    const ExchangeResult result = Exchange(kControlPipe, request, reply);
    if (result.end == End::NotRead) {
        LOG_E() << "ReadFile from pipe failed. GLE= " << result.error;
    } else if (!result && result.end != End::NoService) {
        LOG_E() << result.text();
    }
    return static_cast<bool>(result);
}

}  // namespace korva::vcam
