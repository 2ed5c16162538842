#pragma once

#include <QMenu>
#include <QSystemTrayIcon>

#include "desktop/common/idynamic_update.h"

namespace Webcam {

/// The program's icon in the notification area, with the menu that brings back a window or ends the program.
class SystemTrayIcon : public QSystemTrayIcon, public IDynamicUpdate {
    Q_OBJECT

public:
    SystemTrayIcon();

public slots:
    void UpdateTranslation() override { translate(); }
    void translate();
    void onActivated(QSystemTrayIcon::ActivationReason reason);
    /// Ends the program, unless a recording runs: then the user must be asked first.
    void onQuitToggled(bool checked);

signals:
    // An entry of the menu was chosen.
    void showSettingsChanged();
    void showMainWindowChanged();
    void showToolbarChanged();
    /// The user wants to leave, and must be asked first.
    void quitAppToggled();
    void doubleClicked();
    // The menu has no entries for these.
    void showHotkeyChanged();
    void showAboutChanged();
    void showHelpChanged();

private:
    template <class Slot>
    void addEntry(const char* key, Slot slot);

    QMenu menu_;
};

}  // namespace Webcam
