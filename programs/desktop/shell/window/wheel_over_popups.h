#pragma once

#include <QObject>

namespace Webcam {

/// Filters the application's events. Qt keeps the wheel from all that lies over a modal pop-up, such as a
/// list in the preferences. The window would find the right view by itself.
class WheelOverPopups : public QObject {
public:
    using QObject::QObject;
    bool eventFilter(QObject* object, QEvent* event) override;
};

}  // namespace Webcam
