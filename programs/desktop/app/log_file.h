#pragma once

#include <QString>

namespace Webcam {

/// Removes old logs, opens this start's log file in the folder of the day, and takes Qt's own messages into
/// it. Returns that folder.
QString SetupLogFile();

}  // namespace Webcam
