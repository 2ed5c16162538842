#include "desktop/app/webcam_application.h"

#include <QEvent>
#include <QFileDialog>
#include <QIcon>
#include <QSemaphore>

#include "desktop/common/log.h"
#include "desktop/shell/fonts.h"
#include "desktop/shell/window/pressing_keys.h"
#include "desktop/shell/window/resting_pointer.h"
#include "desktop/shell/window/stray_clicks.h"
#include "desktop/shell/window/wheel_over_popups.h"

namespace Webcam {
namespace {

/// Qt's own file dialog leaves its list of completions open when a typed path is confirmed with Enter. The
/// list would float over the program and swallow the next click.
void closeLeftoverCompletions() {
    if (QWidget* const list = QApplication::activePopupWidget()) list->close();
}

}  // namespace

WebcamApplication::WebcamApplication(int& argc, char** argv) : QApplication(argc, argv) {
    setWindowIcon(QPixmap(":/image/appIcon", "PNG"));  // To guess the format, Qt would load every plug-in.
    setQuitOnLastWindowClosed(false);                  // The program lives on in the tray.
    loadFonts();
    installEventFilter(new StrayClicks(this));
    installEventFilter(new WheelOverPopups(this));
    installEventFilter(new PressingKeys(this));
    new RestingPointer(this);
    installEventFilter(this);  // The last one is the first to hear of a press.
}

void WebcamApplication::watchSystem() {
    devices_ = platform::DeviceWatch::create(
        [this] { QMetaObject::invokeMethod(this, &WebcamApplication::deviceChanged, Qt::QueuedConnection); });
    sleep_ = platform::SleepWatch::create({.beforeSleep = [this] { tellOfSleep(); },
                                           .afterWaking = [] { LOG_I() << "System resumed from suspend"; }});
}

bool WebcamApplication::event(QEvent* event) {
    if (event->type() != QEvent::Quit) return QApplication::event(event);
    exit(0);
    return true;
}

bool WebcamApplication::eventFilter(QObject* object, QEvent* event) {
    // A press comes to its window first, and then to each item that may want it.
    const bool isPress = event->type() == QEvent::MouseButtonPress || event->type() == QEvent::KeyPress;
    if (isPress && object->isWindowType()) emit appMousePressEvent(object, event);
    if (event->type() == QEvent::Hide && qobject_cast<QFileDialog*>(object)) closeLeftoverCompletions();
    return false;
}

void WebcamApplication::tellOfSleep() {
    constexpr std::chrono::seconds kPatience{4};  // The machine itself waits for 5.
    LOG_I() << "System is going to suspend";
    const auto told = std::make_shared<QSemaphore>();
    QMetaObject::invokeMethod(this, [this, told] {
        emit systemSuspendChanged();
        told->release();
    });
    (void)told->tryAcquire(1, kPatience);
}

}  // namespace Webcam

#include "moc_webcam_application.cpp"
