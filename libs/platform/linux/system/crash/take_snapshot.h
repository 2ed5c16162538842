#pragma once

#include "platform/linux/system/crash/dump_message.h"
#include "platform/system/process_snapshot.h"

namespace platform::crash {

/// Looks at a process that waits for it. Where the system forbids that, the snapshot still has the modules,
/// without their build ids, and the registers of the thread that crashed.
[[nodiscard]] ProcessSnapshot takeSnapshot(pid_t process, const DumpMessage& message);

}  // namespace platform::crash
