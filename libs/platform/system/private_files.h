#pragma once

namespace platform {

/// What this process writes from now on only its user may read, wherever it lies. Programs that it starts
/// detached write as ever.
void keepNewFilesPrivate();

}  // namespace platform
