#pragma once

#include <QObject>
#include <QVariantMap>
#include <functional>

#include "desktop/common/single.h"

namespace Webcam {

/// Usage events. Each feature composes its own; here they are stopped unless the user lets the program send
/// them. Any thread may report.
class EventTracker : public QObject, public Single<EventTracker> {
    Q_OBJECT

public:
    /// A property that events of other features carry too, such as the active camera's model. To be called at
    /// start; the function is called in the thread that reports.
    void Provide(const QString& property, std::function<QVariant()> value) {
        provided_.insert(property, value);
    }

    /// `others` names provided properties; those that nobody provides are left out.
    void Report(const QString& event, QVariantMap properties = {}, const QStringList& others = {});

signals:
    /// An event that may be sent.
    void reported(const QString& event, const QVariantMap& properties);

private:
    QHash<QString, std::function<QVariant()>> provided_;
};

}  // namespace Webcam
