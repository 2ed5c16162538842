#pragma once

#include <QObject>
#include <QPointer>
#include <QQuickItem>
#include <optional>

namespace Webcam {

/// Filters the application's events. The second click of a double click is meant for what got the first one.
/// When that has gone, as a question has with its answer, the click would hit whatever lies there now.
class StrayClicks : public QObject {
public:
    using QObject::QObject;
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    std::optional<QPointer<QQuickItem>> clicked_;  ///< By the last click, if it hit an item.
    bool strays_ = false;                          ///< The click that is going on.
};

}  // namespace Webcam
