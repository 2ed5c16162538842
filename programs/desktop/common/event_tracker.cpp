#include "desktop/common/event_tracker.h"

#include "desktop/common/app_settings.h"

namespace Webcam {

void EventTracker::Report(const QString& event, const QVariantMap& properties) {
    if (AppSettings::instance()->enableReportData()) emit reported(event, properties);
}

}  // namespace Webcam

#include "moc_event_tracker.cpp"
