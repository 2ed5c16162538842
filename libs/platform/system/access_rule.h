#pragma once

namespace platform {

/// Who may open a named object that this process creates. On Windows, where a camera is the whole machine's,
/// one rule serves all objects that programs of several users share: the system, its administrators and
/// everyone who is logged on. On Linux each user runs a service of their own, so every object is its user's
/// alone.
struct AccessRule {
    bool everyLocalUser = false;
};

}  // namespace platform
