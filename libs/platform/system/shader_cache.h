#pragma once

namespace platform {

/// Keeps the graphics driver from storing compiled shaders when the user's disk is full, since that could end
/// the program. Comes before the first thread is started.
void guardShaderCache();

}  // namespace platform
