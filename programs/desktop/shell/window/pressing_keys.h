#pragma once

#include <QObject>

namespace Webcam {

/// Filters the application's events. The space bar and Enter press what has the focus, once however long they
/// are held. They do it at once, since their release would reach a question that has come up meanwhile, and
/// answer it.
class PressingKeys : public QObject {
public:
    using QObject::QObject;
    bool eventFilter(QObject* object, QEvent* event) override;
};

}  // namespace Webcam
