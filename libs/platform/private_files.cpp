#include "platform/system/private_files.h"

namespace {

/// A program that is linked with this file begins so.
[[maybe_unused]] const bool arePrivate = (platform::keepNewFilesPrivate(), true);

}  // namespace
