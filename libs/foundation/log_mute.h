#pragma once

namespace qelog {

/// Drops the calling thread's lines from now on, or no longer: for attempts that repeat what the log already
/// tells.
void MuteThread(bool muted);

}  // namespace qelog
