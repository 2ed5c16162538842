/*
 * Builds the usage events for the program's opening and closing, and returns before gathering
 * anything while tracking is off. The opening event goes straight to the tracker, since there may
 * be no camera yet; the closing one is sent through the camera's own events and so needs one.
 */
#include "desktop/app/program_events.h"

#include "desktop/camera/camera_korva.h"
#include "desktop/camera/device/camera_events.h"
#include "desktop/camera/list/camera_zeruzezera.h"
#include "desktop/common/app_settings.h"
#include "desktop/common/event_tracker.h"
#include "desktop/common/report_context.h"

namespace Webcam {

void ReportOpenApp(const CameraZeruzezera& cameras) {
    if (!EventTracker::isOn()) return;
    QStringList screens;
    for (const std::string& size : Helper::GetScreenResolutions())
        screens += QString::fromStdString(size);
    EventProperties properties{{"camera_opened", false},
                               {"status", cameras.showToolWin() ? "toolbar" : "main_window"},
                               {"monitor_resolution", screens}};
    EventTracker::instance()->AddSystemContextProperties(properties);
    // Set after the system context, so this value stands even if the context brings the same key.
    properties["kor_app_version"] = AppSettings::getVersion();
    EventTracker::instance()->Report("open_app", properties);
}

void ReportCloseApp(const CameraZeruzezera& cameras, const QString& closeMethod) {
    if (!EventTracker::isOn() || !cameras.camera()) return;
    EventProperties properties{{"close_method", closeMethod}};
    EventTracker::instance()->AddSystemContextProperties(properties);
    cameras.camera()->events().reportWithBasicBlock("close_app", properties, {"app_status"});
}

}  // namespace Webcam
