/*
 * Rebuilds the window's mask from the item's rectangle, the radius and the bulge whenever one of
 * them changes or the item gets into another window.
 */
#include "desktop/shell/window/window_shape.h"

#include <QPainterPath>
#include <QQuickWindow>

namespace Webcam {

WindowShape::WindowShape() {
    connect(this, &WindowShape::radiusChanged, this, &WindowShape::cut);
    connect(this, &WindowShape::bulgeChanged, this, &WindowShape::cut);
    connect(this, &QQuickItem::xChanged, this, &WindowShape::cut);
    connect(this, &QQuickItem::yChanged, this, &WindowShape::cut);
    connect(this, &QQuickItem::widthChanged, this, &WindowShape::cut);
    connect(this, &QQuickItem::heightChanged, this, &WindowShape::cut);
    connect(this, &QQuickItem::windowChanged, this, &WindowShape::cut);
}

void WindowShape::cut() {
    // Properties can change before the item is in a window, and windowChanged also comes when it
    // leaves one.
    if (!window()) return;
    QPainterPath outline;
    if (radius_ > 0) outline.addRoundedRect(mapRectToScene(boundingRect()), radius_, radius_);
    // A mask consists of whole pixels, so the curve is rounded to them.
    const QRegion shape(outline.toFillPolygon().toPolygon());
    // The bulge is already in the window's coordinates, unlike the item's rectangle, which had to
    // be mapped.
    window()->setMask(shape + QRegion(bulge_.toRect(), QRegion::Ellipse));
}

}  // namespace Webcam

#include "moc_window_shape.cpp"
