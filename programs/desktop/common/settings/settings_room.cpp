#include "desktop/common/settings/settings_room.h"

#include <QFileInfo>
#include <QTemporaryFile>

#include "desktop/common/log.h"

namespace Webcam {

bool hasRoomForSettings(const QString& file) {
    constexpr qint64 kMore = 32 << 10;  // A write of this size isn't only buffered.
    const QByteArray content(QFileInfo(file).size() + kMore, ' ');
    QTemporaryFile trial(file + ".XXXXXX");
    const bool written = trial.open() && trial.write(content) == content.size();
    if (!written) LOG_W() << "no room for the settings: " << trial.errorString();
    return written;
}

}  // namespace Webcam
