#pragma once

#include <QObject>

namespace Webcam {

/// Each frame tells the views under the pointer that it is there, and Qt notes who has heard until the
/// pointer moves. Over a live picture that takes half a megabyte a minute, so a pointer that rests moves by
/// nothing.
class RestingPointer : public QObject {
public:
    explicit RestingPointer(QObject* parent);

protected:
    void timerEvent(QTimerEvent* event) override;
};

}  // namespace Webcam
