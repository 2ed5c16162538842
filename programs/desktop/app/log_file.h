#pragma once

namespace Webcam {

/// Removes old logs, opens this start's log file in the folder of the day, and takes Qt's own messages into
/// it.
void SetupLogFile();

}  // namespace Webcam
