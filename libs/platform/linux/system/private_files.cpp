#include "platform/system/private_files.h"

#include <sys/stat.h>

namespace platform {

void keepNewFilesPrivate() {
    umask(S_IRWXG | S_IRWXO);
}

}  // namespace platform
