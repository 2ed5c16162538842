#pragma once

#include <string_view>

#include "diagnostics/uuid.h"
#include "platform/system/process_snapshot.h"

namespace crashpad {

using platform::crash::Annotations;
using platform::crash::ProcessSnapshot;

/// What the handler adds to a dump.
struct DumpLabel {
    UUID report;
    UUID client;
    Annotations annotations;
};

/// A minidump with the registers and the stack of each thread, which a debugger opens like a core file.
[[nodiscard]] std::string writeMinidump(const ProcessSnapshot& process, const DumpLabel& label);

/// The annotations of the handler and then those of each module, of which the first with a key wins, and the
/// client's id as "guid". None when the bytes are no minidump.
[[nodiscard]] Annotations readFormParameters(std::string_view dump);

}  // namespace crashpad
