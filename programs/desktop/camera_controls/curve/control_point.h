#pragma once

#include <QObject>
#include <QPointF>

namespace Webcam {

/// A point of the tone curve as its canvas reads it. It is valid until the curve changes.
class ControlPoint : public QObject {
    Q_OBJECT
    Q_PROPERTY(float x MEMBER x_ CONSTANT)
    Q_PROPERTY(float y MEMBER y_ CONSTANT)
    Q_PROPERTY(float radius READ radius CONSTANT)
    Q_PROPERTY(float width MEMBER size_ CONSTANT)
    Q_PROPERTY(float height MEMBER size_ CONSTANT)

public:
    /// In pixels.
    enum class Size { OfLine = 1, Added = 5, Loaded = 6 };

    ControlPoint(Size size, QPointF place);

    [[nodiscard]] float radius() const { return size_ / 2; }
    void moveTo(QPointF place);

private:
    float x_ = 0;
    float y_ = 0;
    float size_;
};

}  // namespace Webcam
