/*
 * Puts one cursor at a time on Qt's stack of override cursors and takes it off again. The setters
 * build a cursor and pass it to replaceCursor(), which records its name; that name tells
 * setNormalCursor() whether there is anything to restore.
 */
#include "desktop/overlays/editor/cursor_shape_helper.h"

#include <QCursor>
#include <QGuiApplication>
#include <QMetaEnum>
#include <QPainter>
#include <QSvgRenderer>

namespace Webcam {

void CursorShapeHelper::setCustomCursor(const QString& path, int width, int height, int hot_x, int hot_y) {
    QPixmap picture(path);
    if (picture.isNull()) return;
    // Covering keeps the proportions, so the result can be larger than asked for: 32 x 16 scaled
    // to 24 x 24 becomes 48 x 24. The hot spot refers to the scaled picture.
    if (width > 0 && height > 0)
        picture = picture.scaled(width, height, Qt::KeepAspectRatioByExpanding, Qt::SmoothTransformation);
    replaceCursor(path, QCursor(picture, hot_x, hot_y));
}

void CursorShapeHelper::setCustomCursorBySvg(const QString& path, int width, int height, int hot_x,
                                             int hot_y) {
    QSvgRenderer drawing(path);
    QPixmap picture(width, height);
    if (!drawing.isValid() || picture.isNull()) return;  // An empty picture would hide the cursor.
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    drawing.render(&painter);
    // Painting must be finished before the pixmap is handed to the cursor.
    painter.end();
    replaceCursor(path, QCursor(picture, hot_x, hot_y));
}

void CursorShapeHelper::setSystemCursor(Qt::CursorShape cursor_shape) {
    // A shape that the enum doesn't know has no key, so the name is empty and replaceCursor()
    // ignores it.
    replaceCursor(QMetaEnum::fromType<Qt::CursorShape>().valueToKey(cursor_shape), cursor_shape);
}

void CursorShapeHelper::setNormalCursor() {
    // Others replace the cursor too, and theirs must stay.
    if (!std::exchange(active_, {}).isEmpty()) QGuiApplication::restoreOverrideCursor();
}

void CursorShapeHelper::replaceCursor(const QString& name, const QCursor& cursor) {
    // A second override would be stacked on the first, and the single restore in setNormalCursor()
    // would then uncover the first instead of the normal cursor.
    if (!active_.isEmpty() || name.isEmpty()) return;
    active_ = name;
    QGuiApplication::setOverrideCursor(cursor);
}

}  // namespace Webcam

#include "moc_cursor_shape_helper.cpp"
