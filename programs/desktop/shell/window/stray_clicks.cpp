/*
 * Remembers which item held the mouse at the last release, and swallows the second click of a
 * double click if that item no longer lies under the pointer. A stray click is dropped whole: its
 * press, the double-click event and its release.
 */
#include "desktop/shell/window/stray_clicks.h"

#include <QQuickWindow>
#include <utility>

namespace Webcam {
namespace {

bool lies(const QQuickItem* item, const QQuickWindow& window, QPointF place) {
    return item && item->window() == &window && item->isVisible() &&
           item->contains(item->mapFromScene(place));
}

}  // namespace

bool StrayClicks::eventFilter(QObject* object, QEvent* event) {
    if (!event->isPointerEvent()) return false;
    const auto* const window = qobject_cast<QQuickWindow*>(object);
    if (!window) return false;
    switch (event->type()) {
        case QEvent::MouseButtonPress: {
            const auto& press = static_cast<const QMouseEvent&>(*event);
            const bool isSecond = press.flags().testFlag(Qt::MouseEventCreatedDoubleClick);
            // An empty optional means that the last click hit no item, and the second click
            // passes. A null pointer inside it means that the item was deleted, and the click is a
            // stray.
            strays_ = isSecond && clicked_ && !lies(*clicked_, *window, press.position());
            clicked_.reset();
            return strays_;
        }
        case QEvent::MouseButtonDblClick:
            return strays_;
        case QEvent::MouseButtonRelease:
            // The window hasn't seen the release yet, so the item that took the press still holds
            // the mouse.
            if (QQuickItem* const item = window->mouseGrabberItem()) clicked_ = item;
            return std::exchange(strays_, false);
        default:
            return false;
    }
}

}  // namespace Webcam
