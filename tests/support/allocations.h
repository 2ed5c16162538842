#pragma once

#include <cstddef>

/// How often the calling thread has asked for memory with `new`, or for a matrix of OpenCV.
std::size_t allocationsSoFar();
