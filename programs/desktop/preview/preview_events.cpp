/*
 * Turns what the previewer and the microphones signal into usage events. Openings and closings
 * arrive through followState(), microphone changes go straight to reportMicrophone(), and the
 * properties are read from the previewer when the event is made, not when the signal was
 * connected. The end of a preview may need an answer from the camera, and that part runs on the
 * thread pool.
 */
#include "desktop/preview/preview_events.h"

#include <QThreadPool>
#include <QTimer>
#include <chrono>
#include <utility>

#include "desktop/camera/camera_korva.h"
#include "desktop/camera/device/camera_link.h"
#include "desktop/camera/settings/camera_settings.h"
#include "desktop/common/event_tracker.h"
#include "desktop/preview/camera_previewer.h"
#include "uvc/uvc_camera_extend.h"

namespace Webcam {
namespace {

using namespace std::chrono_literals;

constexpr auto kLastingPicture = 2s;  // Shorter ones don't count.

QString resolutionOf(const ViewData& format) {
    return QString("%1x%2").arg(format.width).arg(format.height);
}

}  // namespace

PreviewEvents::PreviewEvents(const CameraPreviewer& previewer, const AudioZeruzezera& microphones,
                             QThreadPool& threads)
    : previewer_(previewer), microphones_(microphones), threads_(threads) {
    // The lambda reads the microphone and the resolution whenever it is called, so the connection
    // event gets the values of that moment.
    EventTracker::instance()->contribute(EventBlock::Connection, *this, [this](const EventCamera&) {
        return EventProperties{
            {"mic_status", previewer_.muteRecording() ? "muted" : "unmuted"},
            {"resolution", resolutionOf(previewer_.currentViewData())},
            {"mic_device_name", QString::fromStdString(microphones_.selectedDevice().name)}};
    });
    connect(&previewer, &CameraPreviewer::stateChanged, this, &PreviewEvents::followState);
    connect(&previewer, &CameraPreviewer::muteRecordingChanged, this,
            [this] { reportMicrophone(previewer_.muteRecording() ? "mute" : "unmute"); });
    connect(&microphones, &AudioZeruzezera::inputDeviceSwitchedByUser, this,
            [this] { reportMicrophone("switch_device"); });
}

void PreviewEvents::followState() {
    if (previewer_.previewing() && previewer_.camera()) {
        pictureShown_ = true;
        // With this object as context, the timer's call is dropped if the object is destroyed
        // within the two seconds.
        QTimer::singleShot(kLastingPicture, this, [this] {
            if (previewer_.previewing()) report("preview_on", {});
        });
    } else if (previewer_.state() == PreviewState::PreviewClosed && std::exchange(pictureShown_, false)) {
        reportEnd();
    }
}

void PreviewEvents::report(const char* event, QVariantMap properties) const {
    const ViewData format = previewer_.currentViewData();
    // insert() replaces keys that are there already, so the preview's own resolution and fps win
    // over the caller's. Without a camera, hdr and mirror are left out.
    properties.insert({{"resolution", resolutionOf(format)}, {"fps", format.frameRate}});
    if (const CameraKorva* const camera = previewer_.camera())
        properties.insert(
            {{"hdr", camera->settings().on(CameraSetting::Hdr)}, {"mirror", camera->mirrorChecked()}});
    EventTracker::instance()->ReportEventWithCameraInfo(event, properties);
}

void PreviewEvents::reportEnd() const {
    // Asked first, so that the camera isn't bothered when the statistics are off.
    if (!EventTracker::isOn()) return;
    const auto end = [](const char* reason) {
        EventTracker::instance()->ReportEventWithCameraInfo("preview_off", {{"reason", reason}});
    };
    const CameraKorva* const camera = previewer_.camera();
    // The order decides the reason: a preview that the user closed counts as such even if the
    // camera is gone too.
    if (previewer_.closedByUser()) return end("main_window_clicked");
    if (!camera) return end("camera_disconnected");
    // By the time of the answer a camera that was pulled out is no longer the active one.
    threads_.start([link = camera->link(), type = QString(camera->link().model().inEvents)] {
        // The task works on its own copies of the link and the model's name and doesn't use this
        // object, so it may still run after reportEnd() has returned.
        uvc::UVCDeviceStatus status;
        const bool answers = link.vendor->GetDeviceStatus(status);
        EventTracker::instance()->Report("preview_off",
                                         {{"reason", answers ? "others" : "camera_disconnected"},
                                          {"camera_serial_number", link.serial},
                                          {"camera_model", type}});
    });
}

void PreviewEvents::reportMicrophone(const char* action) const {
    const CameraKorva* const camera = previewer_.camera();
    if (!camera) return;
    EventTracker::instance()->Report(
        "microphone_operation",
        {{"action_type", action},
         {"mic_status", previewer_.muteRecording() ? "mute" : "unmute"},
         {"current_device", camera->serialNum()},
         {"device_name", QString::fromStdString(microphones_.selectedDevice().name)}});
}

}  // namespace Webcam
