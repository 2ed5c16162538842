#pragma once

#include <QMenu>
#include <QSystemTrayIcon>

#include "desktop/common/idynamic_update.h"

namespace Webcam {

/// The program's icon in the notification area, with the menu that brings back a window or ends the program.
class SystemTrayIcon : public QSystemTrayIcon, public IDynamicUpdate {
    Q_OBJECT
    /// The menu has its entry that starts a meeting's recording.
    Q_PROPERTY(bool offersMeeting READ offersMeeting WRITE setOffersMeeting)
    /// The preview is being recorded: the icon says so, and the menu has the entry that ends it.
    Q_PROPERTY(bool recording READ recording WRITE setRecording)
    /// A meeting is being recorded: the icon says so, and the meeting's entry leads to the recording.
    Q_PROPERTY(bool recordingMeeting MEMBER recordingMeeting_ WRITE setRecordingMeeting)

public:
    SystemTrayIcon();

    [[nodiscard]] bool offersMeeting() const { return meetingEntry_->isVisible(); }
    void setOffersMeeting(bool offers) { meetingEntry_->setVisible(offers); }
    [[nodiscard]] bool recording() const { return stopEntry_->isVisible(); }
    void setRecording(bool recording);
    void setRecordingMeeting(bool recording);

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
    void aiRecordingToggled();
    void stopRecordingToggled();
    /// The user wants to leave, and must be asked first.
    void quitAppToggled();
    void doubleClicked();

private:
    template <class Slot>
    QAction* addEntry(const char* key, Slot slot);
    void updateIcon();

    QMenu menu_;
    QAction* meetingEntry_ = nullptr;
    QAction* stopEntry_ = nullptr;
    bool recordingMeeting_ = false;
};

}  // namespace Webcam
