#include "diagnostics/client/crashpad_client.h"

#include "diagnostics/uuid.h"
#include "platform/system/clock.h"
#include "platform/system/crash_link.h"

namespace crashpad {

using namespace std::chrono_literals;

bool CrashpadClient::StartHandler(const std::filesystem::path& program, HandlerOptions options) {
    awaitedName_ = options.pipeName = "crashpad_" + UUID::random().ToString();
    handler_ = platform::ChildProcess::start(
        {.program = program, .arguments = options.toArguments(), .withConsole = false});
    return handler_.has_value();
}

bool CrashpadClient::WaitForHandlerStart() {
    if (!handler_) return false;
    const auto deadline = platform::clock::now() + 10s;
    while (!SetHandlerIPCPipe(awaitedName_)) {
        int exitCode = 0;
        const bool runs = handler_->wait(1ms, exitCode) == platform::ProcessWait::TimedOut;
        if (!runs || platform::clock::now() > deadline) return false;
    }
    return true;
}

bool CrashpadClient::SetHandlerIPCPipe(const std::string& pipeName) {
    if (!platform::crash::attach(pipeName)) return false;
    pipeName_ = pipeName;
    return true;
}

}  // namespace crashpad
