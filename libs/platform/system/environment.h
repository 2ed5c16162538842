#pragma once

namespace platform {

/// Sets a variable of the environment, for this process and those that it starts. No other thread may read
/// the environment meanwhile, so call it before there are any.
bool setEnvironmentVariable(const char* name, const char* value);

}  // namespace platform
