#include "desktop/app/webcam_application.h"

#include <QEvent>
#include <QFileDialog>
#include <QIcon>
#include <QQuickItem>
#include <QQuickWindow>
#include <QSemaphore>
#include <QSettings>
#include <QTimer>
#include <QWheelEvent>

#include "desktop/common/log.h"
#include "desktop/common/settings/settings_room.h"
#include "desktop/shell/fonts.h"

namespace Webcam {
namespace {

/// Qt's own file dialog leaves its list of completions open when a typed path is confirmed with Enter. The
/// list would float over the program and swallow the next click.
void closeLeftoverCompletions() {
    if (QWidget* const list = QApplication::activePopupWidget()) list->close();
}

/// Settings, also those of views, are written by an event of their own.
bool postponesSettings(QObject* object) {
    constexpr std::chrono::seconds kPause{5};
    const auto* const settings = qobject_cast<QSettings*>(object);
    if (!settings || hasRoomForSettings(settings->fileName())) return false;
    QTimer::singleShot(kPause, object,
                       [object] { QCoreApplication::postEvent(object, new QEvent(QEvent::UpdateRequest)); });
    return true;
}

/// Whether the topmost of all that floats over the window's content here is a pop-up, not a modal one's
/// shade.
bool hasPopupOnTop(const QQuickWindow& window, QPointF place) {
    const QQuickItem* top = nullptr;
    for (const QQuickItem* layer : window.contentItem()->childItems()) {
        if (!layer->inherits("QQuickOverlay")) continue;
        for (const QQuickItem* floating : layer->childItems())
            if (floating->isVisible() && floating->contains(floating->mapFromScene(place)) &&
                (!top || floating->z() >= top->z()))
                top = floating;
    }
    return top && top->inherits("QQuickPopupItem");
}

/// Qt keeps the wheel from all that lies over a modal pop-up, such as a list in the preferences. The window
/// would find the right view by itself.
bool turnsWheelOverPopup(QObject* object, QEvent* event) {
    if (event->type() != QEvent::Wheel) return false;
    const auto* const window = qobject_cast<QQuickWindow*>(object);
    if (!window || !hasPopupOnTop(*window, static_cast<QWheelEvent*>(event)->position())) return false;
    object->event(event);
    return true;
}

/// The space bar and Enter press what has the focus, once however long they are held. They do it at once,
/// since their release would reach a question that has come up meanwhile, and answer it.
bool pressesByKey(QObject* object, QEvent* event) {
    if (event->type() != QEvent::KeyPress && event->type() != QEvent::KeyRelease) return false;
    const auto& key = static_cast<const QKeyEvent&>(*event);
    const auto* const window = qobject_cast<QQuickWindow*>(object);
    if (!window || (key.modifiers() & ~Qt::KeypadModifier)) return false;
    if (key.key() != Qt::Key_Space && key.key() != Qt::Key_Return && key.key() != Qt::Key_Enter) return false;
    const QPointer<QQuickItem> focused = window->activeFocusItem();
    if (!focused || focused->inherits("QQuickTextInput") || focused->inherits("QQuickTextEdit")) return false;
    if (event->type() == QEvent::KeyRelease || key.isAutoRepeat()) return true;
    for (const QEvent::Type type : {QEvent::KeyPress, QEvent::KeyRelease}) {
        QKeyEvent space(type, Qt::Key_Space, {}, " ");
        if (focused) QCoreApplication::sendEvent(focused, &space);
    }
    return true;
}

bool lies(const QQuickItem* item, const QQuickWindow& window, QPointF place) {
    return item && item->window() == &window && item->isVisible() &&
           item->contains(item->mapFromScene(place));
}

}  // namespace

WebcamApplication::WebcamApplication(int& argc, char** argv) : QApplication(argc, argv) {
    setWindowIcon(QPixmap(":/image/appIcon", "PNG"));  // To guess the format, Qt would load every plug-in.
    setQuitOnLastWindowClosed(false);                  // The program lives on in the tray.
    loadFonts();
    installEventFilter(this);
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
    if (event->type() == QEvent::UpdateRequest && postponesSettings(object)) return true;
    if (turnsWheelOverPopup(object, event) || straysFromItsItem(object, event)) return true;
    // A press comes to its window first, and then to each item that may want it.
    const bool isPress = event->type() == QEvent::MouseButtonPress || event->type() == QEvent::KeyPress;
    if (isPress && object->isWindowType()) emit appMousePressEvent(object, event);
    if (event->type() == QEvent::Hide && qobject_cast<QFileDialog*>(object)) closeLeftoverCompletions();
    return pressesByKey(object, event);
}

bool WebcamApplication::straysFromItsItem(QObject* object, QEvent* event) {
    const auto* const window = qobject_cast<QQuickWindow*>(object);
    if (!window) return false;
    switch (event->type()) {
        case QEvent::MouseButtonPress: {
            const auto& press = static_cast<const QMouseEvent&>(*event);
            const bool isSecond = press.flags().testFlag(Qt::MouseEventCreatedDoubleClick);
            strays_ = isSecond && clicked_ && !lies(*clicked_, *window, press.position());
            clicked_.reset();
            return strays_;
        }
        case QEvent::MouseButtonDblClick:
            return strays_;
        case QEvent::MouseButtonRelease:
            if (QQuickItem* const item = window->mouseGrabberItem()) clicked_ = item;
            return std::exchange(strays_, false);
        default:
            return false;
    }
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
