#include "desktop/camera/device/camera_reports.h"

#include <chrono>
#include <utility>

#include "desktop/camera/device/camera_monitor.h"
#include "desktop/camera/device/camera_reset.h"
#include "desktop/camera/device/changed_settings.h"
#include "desktop/camera/motion/pan_tilt_zoom.h"
#include "desktop/camera/motion/video_modes.h"
#include "desktop/camera/settings/camera_settings.h"

namespace Webcam {

using namespace std::chrono_literals;
using uvc::VideoModeAuxiliaryData;

namespace {

constexpr int kGimbalCheckFailed = 2;

}  // namespace

CameraReports::CameraReports(const CameraLink& link, const Parts& parts) : CameraPart(link), parts_(parts) {
    fetchEvents_.setSingleShot(true);
    fetchEvents_.setInterval(10s);
    fetchEvents_.callOnTimeout(this, [this] {
        if (link_.can(Capability::UsageEvents)) parts_.monitor.FetchCameraEvents();
    });
    connect(&parts.monitor, &CameraMonitor::gotReport, this,
            [this](const ModeReport& report, unsigned stamp) {
                status_ = report.status;
                take(report.mode, report.data, parts_.monitor.isStale(stamp) ? Age::Stale : Age::Fresh);
            });
}

void CameraReports::take(VideoMode mode, const VideoModeAuxiliaryData& report, Age age) {
    const bool fresh = age == Age::Fresh;
    const bool tellsState = link_.can(Capability::StateReport);
    parts_.modes.takeReport(fresh ? mode : parts_.modes.mode(), report);
    if (tellsState) takeUrgent(report, age);
    if (takeConnection(report)) {
        if (tellsState) takeState(report);
        // During a reset the camera flags what the reset itself changes.
        if (!parts_.reset.running()) parts_.changedSettings.take(report.value_mask);
        if (fresh) takeMode(mode, report);
    }
    parts_.modes.checkDeskView();
    if (report.flag_bit6) parts_.settings.horizontalCorrectionExceeded();
    if (fresh) takePosition(report);
}

/// What counts even while the camera isn't ready.
void CameraReports::takeUrgent(const VideoModeAuxiliaryData& report, Age age) {
    setCameraClicked(report.camera_clicked);
    if (age == Age::Fresh) parts_.settings.privacyReported(report.privacy);
    if (report.event_data_pending && !fetchEvents_.isActive()) fetchEvents_.start();
}

/// Returns whether the rest of the report is valid: with newer firmware it is from the second one that says
/// that the camera is ready.
bool CameraReports::takeConnection(const VideoModeAuxiliaryData& report) {
    const bool tellsConnection = link_.can(Capability::ConnectionReport);
    if (tellsConnection && report.ptz_check_result == kGimbalCheckFailed) parts_.ptz.gimbalCheckFailed();
    const bool ready = !tellsConnection || report.connect_flag != 0;
    const bool told = std::exchange(connectionTold_, ready);
    if (ready && !told) emit connected();
    return !tellsConnection || (ready && told);
}

void CameraReports::takeState(const VideoModeAuxiliaryData& report) {
    update(audioDeviceValid_, report.audio_device_valid, &CameraReports::audioDeviceValidChanged);
    update(uacStreaming_, report.uac_streaming, &CameraReports::uacStreamingChanged);
    parts_.modes.setCameraRotate(report.camera_rotate);
    // In its first three seconds the camera isn't sure of its tracking area.
    if (!sinceFirstReport_.isValid()) {
        sinceFirstReport_.start();
    } else if (!sinceFirstReport_.hasExpired(3000)) {
        return;
    }
    update(trackAreaException_, report.track_area_exception, &CameraReports::trackAreaStatusExceptionChanged);
}

void CameraReports::takeMode(VideoMode mode, const VideoModeAuxiliaryData& report) {
    if (mode == VideoMode::DeskView && link_.can(Capability::FirmwarePreset))
        parts_.modes.assumeDeskViewAngle(report.hostpitch);
    parts_.modes.takeMode(mode);
}

void CameraReports::takePosition(const VideoModeAuxiliaryData& report) {
    if (report.zoom == 0) return;  // A short report carries neither position nor zoom.
    parts_.ptz.zoomReported(report.zoom);
    // The middle of a window never lies on the edge: 0 is a camera that doesn't say where it is.
    if (link_.can(Capability::MovableWindow) && report.host_x != 0 && report.host_y != 0)
        parts_.ptz.hostPositionReported(report.host_x, report.host_y);
}

}  // namespace Webcam

#include "moc_camera_reports.cpp"
