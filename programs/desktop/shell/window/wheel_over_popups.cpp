#include "desktop/shell/window/wheel_over_popups.h"

#include <QQuickItem>
#include <QQuickWindow>
#include <QWheelEvent>
#include <algorithm>

namespace Webcam {
namespace {

/// Whether the topmost of all that floats over the window's content here is a pop-up, not a modal one's
/// shade, which never has the focus.
bool hasPopupOnTop(const QQuickWindow& window, QPointF place) {
    const QList<QQuickItem*> layers = window.contentItem()->childItems();
    const auto popups = std::ranges::max_element(layers, {}, &QQuickItem::z);
    if (popups == layers.end()) return false;
    const QQuickItem* top = nullptr;
    for (const QQuickItem* floating : (*popups)->childItems())
        if (floating->isVisible() && floating->contains(floating->mapFromScene(place)) &&
            (!top || floating->z() >= top->z()))
            top = floating;
    return top && top->isFocusScope();
}

}  // namespace

bool WheelOverPopups::eventFilter(QObject* object, QEvent* event) {
    if (event->type() != QEvent::Wheel) return false;
    const auto* const window = qobject_cast<QQuickWindow*>(object);
    if (!window || !hasPopupOnTop(*window, static_cast<QWheelEvent*>(event)->position())) return false;
    object->event(event);
    return true;
}

}  // namespace Webcam
