#pragma once

namespace platform {

/// Lets all threads share one heap, so that each can use what another has freed, and keeps the memory of
/// freed pictures for the next ones. Comes before the first thread is started.
void useOneHeap();

/// Hands the memory that this process has freed back to the system. The heap would keep it for later, in gaps
/// that pictures of another size don't fit into. Takes some milliseconds.
void returnFreeMemory();

}  // namespace platform
