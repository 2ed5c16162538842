#pragma once

#include "platform/system/clock.h"

namespace platform::clock {

/// A limit on how long others may take to answer. While a test lets time run faster, they keep some seconds
/// of the machine's own: a busy one needs them.
Duration forAnswer(Duration limit);

}  // namespace platform::clock
