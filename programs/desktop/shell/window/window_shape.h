#pragma once

#include <QQuickItem>

namespace Webcam {

/// Cuts the corners of its window round. Unlike a transparent background this needs no compositor, without
/// which the corners would be black. It is to fill the window.
class WindowShape : public QQuickItem {
    Q_OBJECT
    /// With 0 the window is a plain rectangle.
    Q_PROPERTY(int radius MEMBER radius_ NOTIFY radiusChanged)

public:
    WindowShape();

signals:
    void radiusChanged();

private:
    void cut();

    int radius_ = 0;
};

}  // namespace Webcam
