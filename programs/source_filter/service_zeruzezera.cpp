/*
 * Starts the service or asks the running one for a picture, then keeps it alive from a heartbeat
 * thread. ChangeResolution stores the start command before anything else, because that thread
 * launches the service with it when a beat fails and no service runs. The command and the last
 * process id are shared by both threads under commandLock_. StopHeartbeat ends the thread, whose
 * last act is to tell the service that the client is gone.
 */
#include "source_filter/service_zeruzezera.h"

#include <cerrno>

#include "foundation/log.h"
#include "foundation/log_repeats.h"
#include "platform/system/clock.h"
#include "platform/system/named_mutex.h"
#include "platform/system/other_program.h"
#include "platform/system/thread_name.h"
#include "source_filter/installation.h"
#include "vcam/frame_block.h"

namespace korva::vcam {
namespace {

using namespace std::chrono_literals;

constexpr int kStartAttempts = 4;
// With kRetryInterval between them, 30 attempts make 3 s of pauses, plus the time that the
// exchanges take.
constexpr int kFirstBeatAttempts = 30;
constexpr auto kBeatInterval = 1s;
constexpr auto kRetryInterval = 100ms;

/// The rate is a whole number. It is written without printf, whose decimal point is the application's to
/// choose.
std::vector<std::string> BuildServiceArguments(const VirtualCameraMode& mode) {
    return {std::to_string(mode.width), std::to_string(mode.height),
            std::to_string(static_cast<int>(mode.framerate)) + ".000000"};
}

}  // namespace

bool ServiceZeruzezera::ChangeResolution(const VirtualCameraMode& mode) {
    // Stored even if the service runs already, so that a later restart comes up with the newest
    // mode.
    SetServiceCommand(mode);
    if (!IsServiceRun()) return startService(mode);
    // The beats begin before the request, since its answer can take long.
    StartHeartbeat();
    const bool answered = requestResolution(mode);
    if (!answered) LOG_I() << "Set camera param failed, try to open service";
    return answered;
}

bool ServiceZeruzezera::IsServiceRun() {
    // It only opens: a service that started while this held a new mutex would take it for another service's.
    const bool hasMutex = platform::NamedMutex::open(kServiceMutex).has_value();
    // Saved at once, because the lock and the log may change errno.
    const int error = errno;
    const std::lock_guard lock(commandLock_);
    // The process id covers a service that was launched but hasn't made its mutex yet, or has
    // already given it up.
    if (hasMutex || (started_ && platform::programOfProcess(*started_))) {
        LOG_V() << "IsServiceRun return true";
        return true;
    }
    LOG_V() << "IsServiceRun return false, lst error: " << error;
    return false;
}

bool ServiceZeruzezera::startService(const VirtualCameraMode& mode) {
    for (int attempt = 0; attempt < kStartAttempts; ++attempt) {
        LOG_I() << "App start: width: " << mode.width << ", height: " << mode.height
                << ", frame rate: " << mode.framerate;
        if (!StartWinService()) {
            LOG_E() << "Start service failed!";
            // Only a failed launch is repeated. After four of them the loop ends without a
            // heartbeat, and the result is still true.
            continue;
        }
        if (!WaitServiceStarted()) {
            LOG_E() << "Wait service start failed, return ChangeResolution!";
            // The service was launched but stayed silent; the caller gets false and may ask again.
            return false;
        }
        StartHeartbeat();
        break;
    }
    LOG_I() << "ChangeResolution success";
    return true;
}

bool ServiceZeruzezera::WaitServiceStarted() {
    for (int attempt = 0; attempt < kFirstBeatAttempts; ++attempt) {
        if (SendHeartbeat()) return true;
        platform::clock::sleep(kRetryInterval);
    }
    LOG_E() << "Wait for service started failed!";
    return false;
}

void ServiceZeruzezera::SetServiceCommand(const VirtualCameraMode& mode) {
    const std::lock_guard lock(commandLock_);
    command_ = {.program = GetServiceExePath(),
                .arguments = BuildServiceArguments(mode),
                .programNameFirst = false,
                .withConsole = false};
}

bool ServiceZeruzezera::StartWinService() {
    const std::lock_guard lock(commandLock_);
    // A failed launch also empties started_, so IsServiceRun then goes by the mutex alone.
    started_ = platform::startDetached(command_);
    if (!started_) {
        const int error = errno;
        LOG_I() << "CreateProcess failed (" << error << ")";
        return false;
    }
    LOG_V() << "Return StartWinService";
    return true;
}

void ServiceZeruzezera::StartHeartbeat() {
    // Repeated calls keep the one thread. After StopHeartbeat it isn't joinable, and a new one can
    // start.
    if (heartbeat_.joinable()) return;
    LOG_I() << "PeriodTask was started!";
    heartbeat_ = std::jthread([this](const std::stop_token& stop) {
        platform::nameThisThread("filter beat");
        beat(stop);
        LOG_V() << "Heartbeat stoped, close Client";
        // Sent from this thread because the service knows a client by its thread, and this is the
        // one that sent the beats.
        ClientClosed();
    });
}

void ServiceZeruzezera::beat(const std::stop_token& stop) {
    qelog::RepeatFilter repeats;
    while (!stop.stop_requested()) {
        const qelog::RepeatFilter::Round round(repeats);
        platform::clock::Duration pause = kBeatInterval;
        // A stop cancels the beat and makes it false too; without the second test, that would
        // launch a new service at the end.
        if (!SendHeartbeat(stop) && !stop.stop_requested()) {
            LOG_V() << "Heartbeat failed, restart service!";
            if (IsServiceRun()) {
                LOG_V() << "Service is running";
                pause = kRetryInterval;  // It is starting or ending.
            } else {
                // Here the pause stays at a second, which gives the new service time to come up.
                StartWinService();
            }
        }
        platform::clock::sleep(pause, stop);
    }
}

void ServiceZeruzezera::StopHeartbeat() {
    // Assigning an empty jthread requests the stop and joins, so this returns only after
    // ClientClosed has.
    heartbeat_ = {};
    LOG_V() << "StopHeartbeat end";
}

}  // namespace korva::vcam
