#pragma once

#include <QObject>
#include <QPolygonF>
#include <QSizeF>

namespace Webcam {

/// The outline of a whiteboard on the screen, and what the pointer may do to it. Edge k runs from corner k to
/// the next. QML makes it as "BoardShape".
class BoardShape : public QObject {
    Q_OBJECT
    /// Always four; any other number of points is ignored.
    Q_PROPERTY(QList<QPointF> points READ points WRITE setPoints NOTIFY pointsChanged)
    /// Dragging keeps the corners inside it.
    Q_PROPERTY(QSizeF area MEMBER area_ NOTIFY areaChanged)
    /// It is convex, and runs clockwise.
    Q_PROPERTY(bool valid READ valid NOTIFY pointsChanged)
    /// Where its diagonals cross; (0, 0) if they don't.
    Q_PROPERTY(QPointF middle READ middle NOTIFY pointsChanged)

public:
    [[nodiscard]] QList<QPointF> points() const { return corners_; }
    void setPoints(const QList<QPointF>& points);
    [[nodiscard]] bool valid() const;
    [[nodiscard]] QPointF middle() const;

    Q_INVOKABLE bool contains(QPointF point) const { return corners_.containsPoint(point, Qt::OddEvenFill); }
    /// The first edge within two pixels of the point; -1 for none.
    Q_INVOKABLE int edgeAt(QPointF point) const;

    Q_INVOKABLE void moveCorner(int corner, QPointF to);
    /// These two move nothing, and answer false, when a corner would leave the area.
    Q_INVOKABLE bool moveEdge(int edge, QPointF by) { return shift({edge, (edge + 1) % 4}, by); }
    Q_INVOKABLE bool moveWhole(QPointF by) { return shift({0, 1, 2, 3}, by); }

signals:
    void pointsChanged();
    void areaChanged();

private:
    bool shift(std::initializer_list<int> corners, QPointF by);
    QPointF corner(int index) const { return corners_[index % 4]; }

    QPolygonF corners_{{50, 50}, {150, 50}, {150, 150}, {50, 150}};
    QSizeF area_;
};

}  // namespace Webcam
