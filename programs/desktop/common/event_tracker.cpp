#include "desktop/common/event_tracker.h"

#include "desktop/common/app_settings.h"

namespace Webcam {

void EventTracker::Provide(const QString& property, const QVariant& value) {
    const std::lock_guard lock(mutex_);
    provided_.insert(property, value);
}

void EventTracker::Report(const QString& event, QVariantMap properties, const QStringList& others) {
    if (!AppSettings::instance()->enableReportData()) return;
    {
        const std::lock_guard lock(mutex_);
        for (const QString& property : others)
            if (const QVariant value = provided_.value(property); value.isValid())
                properties.insert(property, value);
    }
    emit reported(event, properties);
}

}  // namespace Webcam

#include "moc_event_tracker.cpp"
