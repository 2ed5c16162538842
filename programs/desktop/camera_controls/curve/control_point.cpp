/*
 * Narrows a place on the curve to floats and keeps it for QML to read.
 */
#include "desktop/camera_controls/curve/control_point.h"

#include <QQmlEngine>

namespace Webcam {

ControlPoint::ControlPoint(Size size, QPointF place) : size_(static_cast<float>(size)) {
    // Otherwise QML could delete objects that a unique_ptr owns.
    QQmlEngine::setObjectOwnership(this, QQmlEngine::CppOwnership);
    moveTo(place);
}

void ControlPoint::moveTo(QPointF place) {
    x_ = static_cast<float>(place.x());
    y_ = static_cast<float>(place.y());
}

}  // namespace Webcam

#include "moc_control_point.cpp"
