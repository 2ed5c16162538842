#include "service/service.h"

extern "C" {
#include <libavutil/log.h>
}

#include <algorithm>
#include <charconv>
#include <cstdarg>
#include <cstdio>
#include <exception>
#include <optional>
#include <string_view>

#include "foundation/log.h"
#include "platform/system/clock.h"
#include "service/control/pipe_server.h"
#include "service/control/status_pipe_server.h"
#include "service/session/camera_session.h"

namespace korva::vcam {

namespace {

using namespace std::chrono_literals;

namespace exit_code {
constexpr int kNormal = 0;
constexpr int kArguments = -1;
constexpr int kMutex = -2;
constexpr int kFrameBlock = -3;
}  // namespace exit_code

void ffmpegLogOut(void*, int level, const char* format, va_list arguments) {
    if (level > AV_LOG_WARNING) return;
    char content[1024];
    std::vsnprintf(content, sizeof content, format, arguments);
    LOG_I() << "ffmpeg, level: " << level << ", content: " << content;
}

/// The leading number of a text; false when there is none, or it is out of range.
template <class T>
bool parse(std::string_view text, T& value) {
    text.remove_prefix(std::min(text.find_first_not_of(" \t"), text.size()));
    return std::from_chars(text.data(), text.data() + text.size(), value).ec == std::errc();
}

std::optional<VideoResolution> processParameter(int count, char** arguments) {
    VideoResolution resolution;
    if (count == 3 && parse(arguments[0], resolution.width) && parse(arguments[1], resolution.height) &&
        parse(arguments[2], resolution.fps)) {
        return resolution;
    }
    LOG_E() << "Parameter error, argc: " << count << ", argv: ";
    for (int i = 0; i < count; ++i)
        LOG_E() << "param " << i << ": " << arguments[i];
    return std::nullopt;
}

/// Runs the session as long as there are clients.
void serveClients(CameraSession& session, PipeServer& control) {
    do {
        control.CheckWatchDog();
        session.OpenVideoStream();
        platform::clock::sleep(200ms);
        // From here on an exit is meant for the next run. A client that closed before is missing below.
        session.AllowRun();
    } while (control.HasLiveClients());
}

}  // namespace

int RunService(int count, char** arguments, PipelineEffects effects) {
    av_log_set_callback(ffmpegLogOut);
    const auto resolution = processParameter(count, arguments);
    if (!resolution) {
        LOG_E() << "Process parameter failed!";
        return exit_code::kArguments;
    }
    LOG_I() << "serviceMain is called";

    CameraSession session(*resolution, std::move(effects));
    if (!session.InitSharedMemoryMutex()) {
        LOG_E() << "Init shared memory mutex failed!";
        return exit_code::kMutex;
    }
    if (!session.InitSharedMemory()) {
        LOG_E() << "Init shared memory failed!";
        session.ReleaseSharedMemoryMutex();
        return exit_code::kFrameBlock;
    }
    std::optional<PipeServer> control;
    std::optional<StatusPipeServer> status;
    try {
        control.emplace(session);
        status.emplace(session,
                       [&](const std::string& process) { return control->HasClientsOutside(process); });
        serveClients(session, *control);
    } catch (const std::exception& error) {
        LOG_E() << "Standard exception: " << error.what();
    } catch (...) {
        LOG_E() << "Unknown exception caught";
    }
    session.ReleaseSharedMemory();
    session.ReleaseSharedMemoryMutex();
    status.reset();  // It asks the control pipe for its clients.
    control.reset();
    LOG_I() << "Service process exit.";
    return exit_code::kNormal;
}

}  // namespace korva::vcam
