#include "platform/system/heap.h"

#include <malloc.h>

namespace platform {

void useOneHeap() {
    constexpr int kMegabyte = 1 << 20;
    mallopt(M_ARENA_MAX, 1);
    // By default the memory of two or three pictures goes back to the system as soon as they are freed. The
    // next pictures then pay for each page anew, with up to a third of the desktop program's processor time.
    mallopt(M_MMAP_THRESHOLD, 32 * kMegabyte);  // The most that it takes.
    mallopt(M_TRIM_THRESHOLD, 64 * kMegabyte);
}

void returnFreeMemory() {
    malloc_trim(0);
}

}  // namespace platform
