#pragma once

#include <cstddef>

/// How often the calling thread has asked for memory with `new`.
std::size_t allocationsSoFar();
