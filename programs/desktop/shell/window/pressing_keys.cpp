/*
 * Turns a press of the space bar, Return or Enter in a window into a press and a release of the
 * space bar, both sent directly to the item with the focus. The real release and the repeats are
 * swallowed. Keys pass untouched if nothing has the focus or the item takes text.
 */
#include "desktop/shell/window/pressing_keys.h"

#include <QCoreApplication>
#include <QPointer>
#include <QQuickItem>
#include <QQuickWindow>

namespace Webcam {
namespace {

bool presses(const QKeyEvent& key) {
    // Enter on the number pad carries the keypad modifier, so that one is disregarded; Ctrl+Space
    // doesn't count.
    return !(key.modifiers() & ~Qt::KeypadModifier) &&
           (key.key() == Qt::Key_Space || key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter);
}

}  // namespace

bool PressingKeys::eventFilter(QObject* object, QEvent* event) {
    if (event->type() != QEvent::KeyPress && event->type() != QEvent::KeyRelease) return false;
    const auto& key = static_cast<const QKeyEvent&>(*event);
    const auto* const window = qobject_cast<QQuickWindow*>(object);
    if (!window || !presses(key)) return false;
    // The press may delete the item, which clears this pointer and skips the release.
    const QPointer<QQuickItem> focused = window->activeFocusItem();
    const bool isTyped = focused && (focused->flags() & QQuickItem::ItemAcceptsInputMethod);
    if (!focused || isTyped) return false;
    if (event->type() == QEvent::KeyRelease || key.isAutoRepeat()) return true;
    for (const QEvent::Type type : {QEvent::KeyPress, QEvent::KeyRelease}) {
        QKeyEvent space(type, Qt::Key_Space, {}, " ");
        // This comes through the filter again, but the receiver is now an item and no window, so
        // it passes.
        if (focused) QCoreApplication::sendEvent(focused, &space);
    }
    return true;
}

}  // namespace Webcam
