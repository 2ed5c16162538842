#pragma once

#include <QMenu>
#include <QSystemTrayIcon>

#include "desktop/common/idynamic_update.h"

namespace Webcam {

/// The program's icon in the notification area, with the menu that brings back a window or ends the program.
class SystemTrayIcon : public QSystemTrayIcon, public IDynamicUpdate {
    Q_OBJECT
    /// The menu has its entry that starts a meeting's recording.
    Q_PROPERTY(bool offersMeeting READ offersMeeting WRITE setOffersMeeting NOTIFY offersMeetingChanged)

public:
    SystemTrayIcon();

    [[nodiscard]] bool offersMeeting() const { return meetingEntry_->isVisible(); }
    void setOffersMeeting(bool offers) { meetingEntry_->setVisible(offers); }

public slots:
    void UpdateTranslation() override { translate(); }
    void translate();
    void onActivated(QSystemTrayIcon::ActivationReason reason);
    /// Ends the program, unless a recording runs: then the user must be asked first.
    void onQuitToggled(bool checked);

signals:
    void offersMeetingChanged();
    // An entry of the menu was chosen.
    void showSettingsChanged();
    void showMainWindowChanged();
    void showToolbarChanged();
    void aiRecordingToggled();
    /// The user wants to leave, and must be asked first.
    void quitAppToggled();
    void doubleClicked();

private:
    template <class Slot>
    QAction* addEntry(const char* key, Slot slot);

    QMenu menu_;
    QAction* meetingEntry_ = nullptr;
};

}  // namespace Webcam
