#pragma once

#include <cstdlib>
#include <memory>

namespace platform {

/// What xcb returns is the caller's to free.
template <class T>
auto owned(T* reply) {
    return std::unique_ptr<T, void (*)(void*)>(reply, std::free);
}

}  // namespace platform
