/*
 * Replaces the global new and delete and posix_memalign, counting requests per thread, so that the
 * difference of two readings is what the code between them asked for.
 */
#include "support/allocations.h"

#include <cerrno>
#include <cstdlib>
#include <new>

namespace {
thread_local std::size_t allocations = 0;
}

std::size_t allocationsSoFar() {
    return allocations;
}

void* operator new(std::size_t size) {
    ++allocations;
    if (void* const memory = std::malloc(size)) return memory;
    throw std::bad_alloc();
}

void operator delete(void* memory) noexcept {
    std::free(memory);
}

void operator delete(void* memory, std::size_t) noexcept {
    std::free(memory);
}

/// OpenCV's matrices come from here.
extern "C" int posix_memalign(void** memory, std::size_t alignment, std::size_t size) noexcept {
    // aligned_alloc wants a multiple of the alignment: 100 bytes at 64 become 128.
    ++allocations;
    *memory = std::aligned_alloc(alignment, (size + alignment - 1) / alignment * alignment);
    return *memory ? 0 : ENOMEM;
}
