#pragma once

#include "diagnostics/client/handler_options.h"
#include "platform/system/process.h"

namespace crashpad {

/// Has this process's crashes reported. Once it is attached to a handler, that lasts until the process ends,
/// also without this object.
class CrashpadClient {
public:
    /// Starts the handler's program, under a pipe name that the client chooses, and returns at once.
    [[nodiscard]] bool StartHandler(const std::filesystem::path& program, HandlerOptions options);
    /// Attaches to the handler that was started. False when it ends before, or doesn't listen within 10 s.
    [[nodiscard]] bool WaitForHandlerStart();

    /// Attaches to a handler that another process has started.
    [[nodiscard]] bool SetHandlerIPCPipe(const std::string& pipeName);
    /// Empty while not attached.
    [[nodiscard]] const std::string& GetHandlerIPCPipe() const { return pipeName_; }

private:
    std::optional<platform::ChildProcess> handler_;
    std::string awaitedName_;
    std::string pipeName_;
};

}  // namespace crashpad
