#pragma once

#include <QObject>
#include <QVariantMap>

#include "desktop/common/single.h"

namespace Webcam {

/// Usage events. Each feature composes its own; here they are stopped unless the user lets the program send them. Any
/// thread may report.
class EventTracker : public QObject, public Single<EventTracker> {
    Q_OBJECT

public:
    void Report(const QString& event, const QVariantMap& properties = {});

signals:
    /// An event that may be sent.
    void reported(const QString& event, const QVariantMap& properties);
};

}  // namespace Webcam
