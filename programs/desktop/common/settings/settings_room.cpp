/*
 * Holds back Qt's delayed write of settings while a trial file of the same size, and a little
 * more, can't be written beside them. The filter swallows the event and posts a new one after five
 * seconds, which passes through here again, so the check repeats until it succeeds.
 */
#include "desktop/common/settings/settings_room.h"

#include <QCoreApplication>
#include <QEvent>
#include <QFileInfo>
#include <QSettings>
#include <QTemporaryFile>
#include <QTimer>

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

bool SettingsRoom::eventFilter(QObject* object, QEvent* event) {
    if (event->type() != QEvent::UpdateRequest) return false;
    constexpr std::chrono::seconds kPause{5};
    const auto* const settings = qobject_cast<QSettings*>(object);
    if (!settings || hasRoomForSettings(settings->fileName())) return false;
    // The settings object is the timer's context: if it is destroyed during the pause, the timer
    // doesn't fire, and nothing is posted to a dead object.
    QTimer::singleShot(kPause, object,
                       [object] { QCoreApplication::postEvent(object, new QEvent(QEvent::UpdateRequest)); });
    return true;
}

}  // namespace Webcam
