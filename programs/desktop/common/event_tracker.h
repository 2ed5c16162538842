#pragma once

#include <QObject>
#include <QVariantMap>
#include <mutex>

#include "desktop/common/single.h"

namespace Webcam {

/// Usage events. Each feature composes its own; here they are stopped unless the user lets the program send
/// them. Any thread may report.
class EventTracker : public QObject, public Single<EventTracker> {
    Q_OBJECT

public:
    /// A property that events of other features carry too, such as the active camera's model; its last value
    /// counts.
    void Provide(const QString& property, const QVariant& value);

    /// `others` names provided properties; those that nobody provides are left out.
    void Report(const QString& event, QVariantMap properties = {}, const QStringList& others = {});

signals:
    /// An event that may be sent.
    void reported(const QString& event, const QVariantMap& properties);

private:
    std::mutex mutex_;  ///< Guards what follows.
    QVariantMap provided_;
};

}  // namespace Webcam
