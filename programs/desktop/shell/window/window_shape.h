#pragma once

#include <QQuickItem>

namespace Webcam {

/// Cuts the corners of its window round. Unlike a transparent background this needs no compositor, without
/// which the corners would be black. What lies beside the item is cut off too.
class WindowShape : public QQuickItem {
    Q_OBJECT
    /// With 0 the window is a plain rectangle.
    Q_PROPERTY(int radius MEMBER radius_ NOTIFY radiusChanged)
    /// An ellipse in the window that stays although it juts out of the shape, such as a button on a corner.
    Q_PROPERTY(QRectF bulge MEMBER bulge_ NOTIFY bulgeChanged)

public:
    WindowShape();

signals:
    void radiusChanged();
    void bulgeChanged();

private:
    void cut();

    int radius_ = 0;
    QRectF bulge_;
};

}  // namespace Webcam
