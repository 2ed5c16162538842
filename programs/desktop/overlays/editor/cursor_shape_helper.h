#pragma once

#include <QObject>
#include <QString>

class QCursor;

namespace Webcam {

/// Lets a view replace the mouse cursor of the whole program, as during a drag that leaves the view. The
/// first replacement holds until setNormalCursor(). A hot spot of -1 is the middle of the picture.
class CursorShapeHelper : public QObject {
    Q_OBJECT

public:
    Q_INVOKABLE void setSystemCursor(Qt::CursorShape cursor_shape);
    Q_INVOKABLE void setNormalCursor();

    // No view calls these; their names are kept.
    /// With a width and a height the picture is scaled to cover them.
    Q_INVOKABLE void setCustomCursor(const QString& path, int width = 0, int height = 0, int hot_x = -1,
                                     int hot_y = -1);
    Q_INVOKABLE void setCustomCursorBySvg(const QString& path, int width = 24, int height = 24,
                                          int hot_x = -1, int hot_y = -1);

private:
    void replaceCursor(const QString& name, const QCursor& cursor);

    QString active_;  ///< The path or the shape's name; empty while the cursor is the normal one.
};

}  // namespace Webcam
