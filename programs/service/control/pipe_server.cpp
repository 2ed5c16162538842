/*
 * Serves the control pipe with a fixed set of threads, each bound to its own pipe end. A worker
 * accepts a client, then reads requests and writes answers in turn until the client leaves, fails
 * or has to make room. Requests are parsed, sent by type to the watch dog or the session, and
 * answered with a serialized reply. The workers share a count of free ends, which decides how long
 * a silent client may stay and when the watch dog is postponed. On shutdown the session exits
 * first, then the workers end, and the watch dog closes last, because workers still call it.
 */
#include "service/control/pipe_server.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <chrono>
#include <exception>

#include "foundation/log.h"
#include "foundation/log_allowance.h"
#include "foundation/log_mute.h"
#include "platform/system/clock.h"
#include "platform/system/thread_name.h"
#include "service/control/status_reply.h"
#include "service/session/camera_session.h"
#include "vcam/pipe_exchange.h"
#include "vcam/virtual_camera_message.pb.h"

namespace korva::vcam {

namespace {

using namespace std::chrono_literals;
using platform::PipeStatus;

constexpr unsigned kMostWorkers = 10;

/// A client may leave at any moment, also without waiting for its answer; that is no failure.
bool failed(const platform::PipeResult& result) {
    return !result && result.status != PipeStatus::Closed && result.status != PipeStatus::Cancelled;
}

}  // namespace

PipeServer::PipeServer(CameraSession& session)
    : session_(session),
      watchDog_({.exit = [&session] { session.Exit(); },
                 .syncExit = [&session] { return session.SyncExitService(); },
                 .resize = [&session](const auto& resolution) { session.changeResolution(resolution); }},
                session.resolution()) {
    session_.setOthers([this] { return watchDog_.HasOthers(); });
    // The number of processors may be reported as 0 when it is unknown, which gives one worker; 4
    // give 4, and 16 give 10.
    const unsigned workers = std::clamp(std::thread::hardware_concurrency(), 1u, kMostWorkers);
    for (unsigned i = 0; i < workers; ++i) {
        auto end = platform::PipeServerEnd::create(kControlPipe, {.everyLocalUser = true});
        if (!end) {
            LOG_E() << "CreateNamedPipe failed, GLE=" << errno;
            // The ends made so far go on serving, so a failure here means fewer workers, or none.
            break;
        }
        // Counted before the thread starts, because the worker may accept a client and count down
        // at once.
        ++freeEnds_;
        // The worker refers to the end itself, not to the local pointer, so moving the pointer
        // into the list on the next line doesn't disturb it.
        workers_.emplace_back([this, &served = *end](auto stop) { WorkerLoop(served, stop); });
        ends_.push_back(std::move(end));
    }
    LOG_I() << "Pipe server was start!";
    watchDog_.EnsureRunning();
}

PipeServer::~PipeServer() {
    session_.Exit();  // No worker waits for a picture any more.
    // Destroying a jthread requests its stop and joins it. The stop cancels the worker's end, so a
    // blocked read returns. The ends are still alive here, as they must be while workers use them.
    workers_.clear();
    LOG_I() << "Thread pool stopped!";
    watchDog_.Close();
    LOG_I() << "PipeServer stoped";
}

void PipeServer::WorkerLoop(platform::PipeServerEnd& end, std::stop_token stop) {
    platform::nameThisThread("control pipe");
    // The loop looks at the token only between calls, so a blocked accept or read has to be
    // cancelled from the stopping thread. If the stop came earlier, the callback runs right here.
    const std::stop_callback cancel(stop, [&end] { end.cancel(); });
    // One allowance for the worker's whole life: a new connection doesn't renew it.
    qelog::LogAllowance log;
    while (!stop.stop_requested()) {
        const auto accepted = end.accept();
        if (accepted) {
            // A failed accept or a used-up allowance may have left this thread muted.
            qelog::MuteThread(false);
            if (--freeEnds_ == 0) watchDog_.Postpone();  // No heartbeat can come in for now.
            Serve(end, log);
            // Serve catches standard exceptions, so the end is counted free again after a failed
            // request too.
            ++freeEnds_;
        } else if (accepted.status != PipeStatus::Cancelled) {
            LOG_E() << "ConnectNamedPipe failed, GLE=" << accepted.error;
            qelog::MuteThread(true);  // Once is enough, until a client comes.
            // Keeps a lasting failure from turning this loop into a busy one.
            platform::clock::sleep(100ms, stop);
        }
        // Done after every round, served or failed, so that the end can take the next client.
        end.disconnect();
    }
}

// The try covers the whole function: an exception ends this connection, and the worker goes on
// with the next client.
void PipeServer::Serve(platform::PipeServerEnd& end, qelog::LogAllowance& log) try {
    std::array<std::byte, platform::kPipeMessageLimit> buffer;
    while (true) {
        const auto read = readRequest(end, buffer);
        // A client that timed out gets no flush, since its end is needed for others.
        if (read.status == PipeStatus::TimedOut) return;
        // The allowance is asked last, so an ordinary departure uses up no line.
        if (failed(read) && log.takeLine()) LOG_E() << "InstanceThread ReadFile failed, GLE=" << read.error;
        if (!read || read.size == 0) break;
        const auto written =
            end.write(GetAnswerToRequest(std::span(buffer).first(read.size), log), platform::kPipeSilence);
        if (failed(written)) LOG_E() << "InstanceThread WriteFile failed, GLE=" << written.error;
        if (!written) return;
    }
    // Gives the client time to fetch the last answer, because WorkerLoop disconnects right after
    // this.
    end.flush(platform::kPipeSilence);
} catch (const std::exception& error) {
    LOG_E() << "Control pipe: " << error.what();
}

/// It times out when the client has been silent for long and no end is free.
platform::PipeResult PipeServer::readRequest(platform::PipeServerEnd& end, std::span<std::byte> buffer) {
    // The first wait is the full silence limit. After it, short waits of 100 ms repeat while
    // another end is free, so a silent client gives way about 100 ms after the last free end is
    // taken. This end isn't in the count, as WorkerLoop has taken it off.
    auto read = end.read(buffer, platform::kPipeSilence);
    while (read.status == PipeStatus::TimedOut && freeEnds_ > 0)
        read = end.read(buffer, 100ms);
    return read;
}

std::vector<std::byte> PipeServer::GetAnswerToRequest(std::span<const std::byte> message,
                                                      qelog::LogAllowance& log) {
    CameraMessageRequest request;
    // A request counts as far as it can be read: the video applications leave required fields out.
    request.ParsePartialFromArray(message.data(), static_cast<int>(message.size()));
    // A client may send thousands of messages. Heartbeats come all the time, and write nothing.
    if (request.type() != HEART_BEAT) qelog::MuteThread(!log.takeLine());
    CameraMessageResponse response;
    if (!ProcessMessage(request, response)) {
        LOG_E() << "Process message returned null";
        // An empty answer stands for a request of a type that isn't handled.
        return {};
    }
    return SerializeReply(response);
}

bool PipeServer::ProcessMessage(const CameraMessageRequest& request, CameraMessageResponse& response) {
    switch (request.type()) {
        case HEART_BEAT:
            watchDog_.RecordHeartbeat(request.pid());
            response.set_type(HEART_BEAT);
            return true;
        case CONTROL:
            response.set_type(CONTROL_REPLY);
            if (request.has_control_type() && request.control_type().type() == SHUTDOWN_SERVICE) {
                // A shutdown doesn't stop the service here: the watch dog learns that this client
                // has closed, and the reply carries no error code.
                watchDog_.ClientClosed(request.pid());
            } else {
                response.set_error_code(ProcessControl(request) ? CODE_SUCCESS : CODE_ERROR);
            }
            return true;
        case QUERY_CAMERA:
            response.set_type(QUERY_REPLY);
            // No resolution, here: clients ask the status pipe for it.
            fillStatus(*response.mutable_status(), session_);
            return true;
        default:
            return false;
    }
}

bool PipeServer::ProcessControl(const CameraMessageRequest& request) {
    if (!request.has_control_type()) return false;
    const CameraControl& control = request.control_type();
    // A steady clock, so that setting the system time can't distort the measured duration.
    const auto start = std::chrono::steady_clock::now();
    bool done = true;
    // The order of the branches matters: the end of a plain picture has the same control type as
    // its start and differs in the parameter type, so it is tested first. It counts as done
    // whatever the session held.
    if (control.type() == CHANGE_RESOLUTION) {
        done = changeResolution(request.pid(),
                                {control.res_width(), control.res_height(), control.frame_rate()});
    } else if (control.type() == PAUSE_APPLY_EFFECT && control.param_type() == END_PLAIN_PICTURE) {
        session_.plainPicture().end(processOf(request.pid()));
    } else if (control.type() == PAUSE_APPLY_EFFECT) {
        done = session_.plainPicture().show(processOf(request.pid()));
    } else {
        done = session_.ResetCamParam(control);
        // A type that this service doesn't know reads as the first one.
        if (control.has_type() && control.type() == ALL_TAKE_EFFECT) done = session_.showEffects();
    }
    const auto took = std::chrono::steady_clock::now() - start;
    LOG_I() << "Function took " << std::chrono::duration_cast<std::chrono::microseconds>(took).count()
            << " microseconds.";
    return done;
}

bool PipeServer::changeResolution(const std::string& client, const VideoResolution& resolution) {
    // Checked before the watch dog hears of it, so an unsupported mode never becomes a client's
    // wish.
    if (resolution.modeIndex() < 0) {
        LOG_E() << "Invalid resolution requested: " << resolution.ToString();
        return false;
    }
    // The session gets what the watch dog returns, which may differ from this client's request;
    // the log lines around the call show the request.
    const VideoResolution due = watchDog_.want(client, resolution);
    LOG_V() << "Before exec SyncResetCamParam, res: " << resolution.ToString();
    const bool done = session_.SyncResetCamParam(due);
    LOG_V() << "After exec SyncResetCamParam";
    return done;
}

}  // namespace korva::vcam
