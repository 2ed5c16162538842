#pragma once

#include <QDateTime>

namespace Webcam {

/// An important update that the user has put off is not announced again for a day. `ignoreTime` is the
/// setting that says when that was.
[[nodiscard]] inline bool isPostponed(const QString& ignoreTime) {
    const QDateTime putOff = QDateTime::fromString(ignoreTime, "yyyyMMdd-hhmmss");
    return putOff.isValid() && QDateTime::currentDateTime() < putOff.addDays(1);
}

}  // namespace Webcam
