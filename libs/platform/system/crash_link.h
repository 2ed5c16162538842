#pragma once

#include <memory>
#include <string>

#include "platform/system/process_snapshot.h"

/// The link between a process that may crash and the handler that looks at it from outside, since a process
/// that has failed can't be trusted with anything. Both must be the same user's.
namespace platform::crash {

/// From now on a fault or an uncaught exception of this process waits for the handler of that name before it
/// ends the process. False when no handler listens.
[[nodiscard]] bool attach(const std::string& handlerName);

/// Adds to what the handler learns of this process, or changes it: 64 pairs at most, each text cut to 255
/// bytes. An empty key is skipped.
void annotate(const Annotations& annotations);

/// Lets the handler look at this process as if it had crashed with kNoCrashCode, and goes on.
void dumpWithoutCrash();

/// A process that waits to be dumped. It waits until this object is gone, half a minute at most.
class DumpRequest {
public:
    virtual ~DumpRequest() = default;
    [[nodiscard]] virtual const ProcessSnapshot& snapshot() const = 0;
};

/// The handler's side.
class ExceptionServer {
public:
    /// Also makes this process outlast the console and the group of the one that started it. Null when the
    /// name is taken.
    [[nodiscard]] static std::unique_ptr<ExceptionServer> create(const std::string& handlerName);
    virtual ~ExceptionServer() = default;

    /// Waits for the next request. Null when the last attached process is gone, or none attached within half
    /// a minute.
    [[nodiscard]] virtual std::unique_ptr<DumpRequest> next() = 0;
};

}  // namespace platform::crash
