#pragma once

namespace platform {

/// Who may open a named object that this process creates. One rule serves all objects that programs of
/// several users share: the system, its administrators and everyone who is logged on at the machine.
struct AccessRule {
    bool everyLocalUser = false;
};

}  // namespace platform
