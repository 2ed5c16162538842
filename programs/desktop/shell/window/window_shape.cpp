#include "desktop/shell/window/window_shape.h"

#include <QPainterPath>
#include <QQuickWindow>

namespace Webcam {

WindowShape::WindowShape() {
    connect(this, &WindowShape::radiusChanged, this, &WindowShape::cut);
    connect(this, &QQuickItem::widthChanged, this, &WindowShape::cut);
    connect(this, &QQuickItem::heightChanged, this, &WindowShape::cut);
    connect(this, &QQuickItem::windowChanged, this, &WindowShape::cut);
}

void WindowShape::cut() {
    if (!window()) return;
    QPainterPath outline;
    if (radius_ > 0) outline.addRoundedRect(boundingRect(), radius_, radius_);
    window()->setMask(outline.toFillPolygon().toPolygon());
}

}  // namespace Webcam

#include "moc_window_shape.cpp"
