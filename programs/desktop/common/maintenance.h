#pragma once

#include <QDateTime>
#include <QObject>

namespace Webcam {

/// What the preferences offer for looking after the program. QML reaches it as part of "Zeruzezera".
class Maintenance : public QObject {
    Q_OBJECT

public:
    Q_INVOKABLE void openLogFolder() const;
    Q_INVOKABLE void openThirdPartyLicense() const;

    /// Does nothing: the program restarts this way only on another system.
    Q_INVOKABLE bool restartApp() const { return false; }

    // No view calls these; their names are kept.
    Q_INVOKABLE void openClientLogFolder() const { openLogFolder(); }
    Q_INVOKABLE void openAboutQt() const;
    /// Copies what the virtual camera's system extension has logged today to the program's logs of today, and
    /// deletes its logs that are ten days old.
    Q_INVOKABLE void copyVirtualCameraLogFolder(const QDateTime& now = QDateTime::currentDateTime()) const;
};

}  // namespace Webcam
