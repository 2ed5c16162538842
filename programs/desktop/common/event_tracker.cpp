#include "desktop/common/event_tracker.h"

#include "desktop/common/app_settings.h"

namespace Webcam {

void EventTracker::Report(const QString& event, QVariantMap properties, const QStringList& others) {
    if (!AppSettings::instance()->enableReportData()) return;
    for (const QString& property : others)
        if (const auto value = provided_.value(property)) properties.insert(property, value());
    emit reported(event, properties);
}

}  // namespace Webcam

#include "moc_event_tracker.cpp"
