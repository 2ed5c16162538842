#include "vcam/pipe_exchange.h"

#include <array>
#include <cerrno>

#include "platform/system/message_pipe.h"
#include "vcam/virtual_camera_message.pb.h"

namespace korva::vcam {

namespace {

using namespace std::chrono_literals;
using End = ExchangeResult::End;

constexpr auto kFreeEndWait = 2000ms;

/// The platform's wait can't be cancelled, so it is done in short steps.
bool waitForFreeEnd(const char* pipe, const std::stop_token& stop) {
    constexpr auto kStep = 100ms;
    for (auto waited = 0ms; waited < kFreeEndWait && !stop.stop_requested(); waited += kStep) {
        const auto status = platform::PipeClient::waitFree(pipe, kStep);
        if (status != platform::PipeStatus::TimedOut) return status == platform::PipeStatus::Ok;
    }
    return false;
}

ExchangeResult openPipe(const char* pipe, std::unique_ptr<platform::PipeClient>& client,
                        const std::stop_token& stop) {
    for (;;) {
        auto opened = platform::PipeClient::open(pipe);
        if (opened.status == platform::PipeStatus::Ok) {
            client = std::move(opened.client);
            return {};
        }
        if (opened.status != platform::PipeStatus::Busy) return {End::NoService, opened.error};
        if (!waitForFreeEnd(pipe, stop))
            return {stop.stop_requested() ? End::Cancelled : End::Busy, opened.error};
    }
}

}  // namespace

bool ExchangeResult::serviceIsGone() const {
    return end == End::NoService || error == EPIPE;
}

std::string ExchangeResult::text() const {
    switch (end) {
        case End::Answered:
            return {};
        case End::NoService:
            return "The service is not running";
        case End::Busy:
            return "Could not open pipe: 2 second wait timed out.";
        case End::NotWritten:
            return "WriteFile to pipe failed. GLE= " + std::to_string(error);
        case End::NotRead:
            return "Read file failed, error: " + std::to_string(error);
        case End::Cancelled:
            return "The exchange was cancelled";
    }
    return {};
}

ExchangeResult Exchange(const char* pipe, const CameraMessageRequest& request, CameraMessageResponse& reply,
                        std::stop_token stop, std::chrono::milliseconds replyWait) {
    std::unique_ptr<platform::PipeClient> client;
    if (const auto opened = openPipe(pipe, client, stop); !opened) return opened;
    const std::stop_callback cancel(stop, [&client] { client->cancel(); });

    // Some requests lack required fields on purpose.
    const std::string message = request.SerializePartialAsString();
    if (const auto written = client->write(std::as_bytes(std::span(message))); !written) {
        return {End::NotWritten, written.error};
    }
    std::array<std::byte, platform::kPipeMessageLimit> buffer;
    const auto read = client->read(buffer, replyWait);
    if (!read) return {stop.stop_requested() ? End::Cancelled : End::NotRead, read.error};

    const bool parsed = reply.ParsePartialFromArray(buffer.data(), static_cast<int>(read.size));
    if (!parsed || !reply.IsInitialized()) {
        reply.Clear();
        reply.set_type(ERROR_REPLY);
    }
    return {};
}

}  // namespace korva::vcam
