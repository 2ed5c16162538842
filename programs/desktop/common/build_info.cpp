#include "desktop/common/build_info.h"

namespace Webcam::build {

const char kCommitLine[] = "Commit: " SOURCE_REVISION;

}  // namespace Webcam::build
