#pragma once

#include "vision/common/log.h"

/// A line of the log that only the highest verbosity shows.
#define VEXA_LOG_DETAIL(...) VEXA_LOG(LOG_V, 5, __VA_ARGS__)
