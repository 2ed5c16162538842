/*
 * Once a minute sends the window under the pointer a mouse move to the place where the pointer
 * already is.
 */
#include "desktop/shell/window/resting_pointer.h"

#include <QCursor>
#include <QGuiApplication>
#include <QMouseEvent>
#include <QWindow>

namespace Webcam {

RestingPointer::RestingPointer(QObject* parent) : QObject(parent) {
    startTimer(std::chrono::minutes(1));
}

void RestingPointer::timerEvent(QTimerEvent*) {
    const QPoint place = QCursor::pos();
    QWindow* const window = QGuiApplication::topLevelAt(place);
    // During a drag, a move that reports no button would contradict the button that is held.
    if (!window || QGuiApplication::mouseButtons() != Qt::NoButton) return;
    QMouseEvent move(QEvent::MouseMove, window->mapFromGlobal(place), place, Qt::NoButton, Qt::NoButton,
                     QGuiApplication::keyboardModifiers());
    // Delivered before the call returns, so the event can live on the stack.
    QCoreApplication::sendEvent(window, &move);
}

}  // namespace Webcam
