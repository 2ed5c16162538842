/*
 * Shows the program in the notification area and turns menu choices and clicks into signals, which
 * other code must act on. Each menu entry carries its translation key as data, so one pass over
 * the menu renews the texts after a change of language or of a key. The two recording states come
 * in through setters, which adapt the menu and then choose the icon. Leaving is the one choice
 * handled here, unless the user has to be asked first.
 */
#include "desktop/shell/system_tray_icon.h"

#include <QCoreApplication>
#include <QPainter>

#include "desktop/common/app_settings.h"
#include "desktop/common/kor_translator.h"
#include "desktop/common/log.h"
#include "desktop/shell/qml_helper.h"

namespace Webcam {
namespace {

QIcon programIcon() {
    return QIcon(":/image/appIcon");
}

/// With the red dot of a recording.
QIcon recordingIcon() {
    constexpr int kSize = 64;
    QPixmap picture = programIcon().pixmap(kSize);
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(Qt::white, 3));
    painter.setBrush(QColor("#e5484d"));
    // The dot is half as wide as the picture and sits 2 pixels off the lower right corner. In a
    // picture 64 wide it is 32 wide and starts at 64 - 32 - 2 = 30. The 2 pixels keep the outer
    // half of the 3 pixel outline inside the picture.
    const int dot = picture.width() / 2;
    painter.drawEllipse(picture.width() - dot - 2, picture.height() - dot - 2, dot, dot);
    return picture;
}

}  // namespace

SystemTrayIcon::SystemTrayIcon() : QSystemTrayIcon(programIcon()) {
    addEntry("system_pre", &SystemTrayIcon::showSettingsChanged);
    addEntry("system_showMain", &SystemTrayIcon::showMainWindowChanged);
    addEntry("system_showtool", &SystemTrayIcon::showToolbarChanged);
    meetingEntry_ = addEntry("start.airecord", &SystemTrayIcon::aiRecordingToggled);
    stopEntry_ = addEntry("videotape_off", &SystemTrayIcon::stopRecordingToggled);
    stopEntry_->setVisible(false);
    addEntry("system_exit", &SystemTrayIcon::onQuitToggled);
    // The entries are made without a text, so this must come after the last addEntry().
    translate();
    setContextMenu(&menu_);  // Some desktops show the menu themselves and tell of no click.
    setToolTip(AppSettings::instance()->appName());
    connect(this, &QSystemTrayIcon::activated, this, &SystemTrayIcon::onActivated);
    KorTranslator::instance()->RegisterDynamicUpdate("SystemTrayIcon", this);
}

void SystemTrayIcon::setRecording(bool recording) {
    // The entry's visibility is itself the recording state that recording() reads, so it has to
    // change before the icon is chosen.
    stopEntry_->setVisible(recording);
    updateIcon();
}

void SystemTrayIcon::setRecordingMeeting(bool recording) {
    recordingMeeting_ = recording;
    // Only the key changes here; translate() then turns it into the new text.
    meetingEntry_->setData(recording ? "airecording.show_recording" : "start.airecord");
    translate();
    updateIcon();
}

void SystemTrayIcon::updateIcon() {
    // One icon serves both states: when the preview's recording ends while a meeting is still
    // being recorded, the dot stays.
    setIcon(recording() || recordingMeeting_ ? recordingIcon() : programIcon());
}

/// An entry keeps the key of its text as its data.
template <class Slot>
QAction* SystemTrayIcon::addEntry(const char* key, Slot slot) {
    QAction* const entry = menu_.addAction(QString());
    entry->setData(key);
    connect(entry, &QAction::triggered, this, slot);
    return entry;
}

void SystemTrayIcon::translate() {
    for (QAction* entry : menu_.actions())
        entry->setText(KorTranslator::instance()->translateText(entry->data().toString()));
}

void SystemTrayIcon::onActivated(ActivationReason reason) {
    LOG_I() << "SystemTrayIcon::onActivated: " << int(reason);
    if (reason == Context) {
        LOG_I() << "right clicked (Context)";
        // The menu is also set as the context menu, so the desktop may have opened it by now; a
        // second popup would move it.
        if (!menu_.isVisible()) menu_.popup(QCursor::pos());
    } else if (reason == DoubleClick || (reason == Trigger && geometry().isEmpty())) {
        // A panel that draws the icon itself, and so keeps its place, tells of no second click.
        LOG_I() << "double clicked";
        emit doubleClicked();
    }
}

void SystemTrayIcon::onQuitToggled(bool) {
    QmlHelper::instance()->quitApp("system_tray");
    // When a question is due, the icon stays and the program runs on. Whoever receives the signal
    // has to end it after the answer.
    if (QmlHelper::instance()->appExitNeedsRecordingConfirm()) {
        emit quitAppToggled();
        return;
    }
    hide();
    QCoreApplication::quit();
}

}  // namespace Webcam

#include "moc_system_tray_icon.cpp"
