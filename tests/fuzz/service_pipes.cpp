// Both pipes of the service, up to what their messages do to the session's settings.
#include <thread>

#include "foundation/log.h"
#include "fuzz/support/fuzzer.h"
#include "platform/system/message_pipe.h"
#include "service/control/pipe_server.h"
#include "service/control/status_pipe_server.h"
#include "service/session/camera_session.h"
#include "support/scratch_pc.h"
#include "vcam/pipe_exchange.h"
#include "vcam/virtual_camera_message.pb.h"

namespace {

using namespace korva::vcam;

// The members build on each other in this order: both servers refer to the session, and the status
// server asks the control server about its clients.
struct Service {
    Service() { session.Exit(); }  // No answer waits for a camera's picture.

    ScratchPc pc;
    CameraSession session{VideoResolution(), {}};
    PipeServer control{session};
    StatusPipeServer status{session,
                            [this](const auto& process) { return control.HasClientsOutside(process); }};
};

// Makes one connection for one message. The pipe has to close or give an answer that parses; any
// other end of the 20 seconds fails the check. A failed write is passed over, because the read
// that follows shows what became of the connection.
void ask(const char* pipe, std::string_view message) {
    auto client = platform::PipeClient::open(pipe).client;
    if (!client) return;  // All ends are busy.
    std::ignore = client->write(std::as_bytes(std::span(message)));
    std::array<std::byte, platform::kPipeMessageLimit> buffer;
    const auto answer = client->read(buffer, std::chrono::seconds(20));
    CameraMessageResponse reply;
    LOG_CHECK(answer.status == platform::PipeStatus::Closed ||
              (answer && reply.ParsePartialFromArray(buffer.data(), static_cast<int>(answer.size))));
}

}  // namespace

// One request object is used throughout, so the pid stays in each message, and the control's
// fields stay in all those of the second loop.
std::vector<std::string> samples() {
    std::vector<std::string> messages;
    CameraMessageRequest request;
    request.set_pid("1");
    for (int type = MessageType_MIN; type <= MessageType_MAX; ++type) {
        request.set_type(static_cast<MessageType>(type));
        messages.push_back(request.SerializePartialAsString());
    }
    request.set_type(CONTROL);
    CameraControl& control = *request.mutable_control_type();
    control.set_open_vb(true);
    control.set_param("25");
    control.set_reserved("40");
    control.mutable_overlay_item()->mutable_font_info()->set_font_path("a.ttf");
    for (int type = ControlType_MIN; type <= ControlType_MAX; ++type) {
        control.set_type(static_cast<ControlType>(type));
        // Pairs each control with the next higher number as its parameter, such as 0 with 1, so
        // that the parameters vary without a loop of their own.
        control.set_param_type(static_cast<ControlParamType>(type + 1));
        messages.push_back(request.SerializePartialAsString());
    }
    return messages;
}

void tryInput(std::string_view input) {
    // One service takes all inputs, so what a message has set is still there for the next.
    static Service service;
    ask(kControlPipe, input);
    ask(kStatusPipe, input);
}
