#include "foundation/log.h"
#include "foundation/text.h"
#include "platform/system/crash_hook.h"
#include "platform/system/heap.h"
#include "platform/system/named_mutex.h"
#include "platform/system/shader_cache.h"
#include "service/effects/effect_set.h"
#include "service/service.h"
#include "service/service_files.h"
#include "vcam/frame_block.h"

/// Started by a video application that opens the virtual camera; lives as long as such applications do.
int main(int count, char** arguments) {
    using namespace korva::vcam;
    platform::useOneHeap();  // Otherwise each thread keeps the memory of the largest pictures it has had.
    platform::guardShaderCache();
    const auto guard = platform::NamedMutex::createLocked(kServiceMutex, {.everyLocalUser = true});
    if (guard && guard->existedAlready()) return 0;
    platform::writeDumpOnCrash(PrepareCrashFolder(), "service");
    qelog::OpenLogFile(text::toUtf8(PrepareLogFile()), true);
    return RunService(count, arguments, CreatePipelineEffects());
}
