#pragma once

namespace platform {

/// Asks the system to run the calling thread before ordinary work for the rest of its life, since sound is
/// lost when it is late. A refusal changes nothing.
void preferThisThreadForSound();

}  // namespace platform
