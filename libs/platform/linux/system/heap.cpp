#include "platform/system/heap.h"

#include <malloc.h>

namespace platform {

void useOneHeap() {
    mallopt(M_ARENA_MAX, 1);
}

void returnFreeMemory() {
    malloc_trim(0);
}

}  // namespace platform
