#include "desktop/camera/device/camera_monitor.h"

#include <algorithm>
#include <cmath>

#include "desktop/common/app_settings.h"
#include "desktop/common/log.h"
#include "uvc/firmware_version.h"

namespace Webcam {

using uvc::VideoModeAuxiliaryData;

namespace {

constexpr int kTries = 5;
constexpr int kRetryPause = 50;
constexpr int kModeUnknown = 255;

}  // namespace

uvc::UVCPanTiltSpeed panTiltSpeed(double speed) {
    const double size = std::abs(speed);
    const auto value = static_cast<std::int32_t>(std::min(size * 9 + 1, 255.0));
    if (size <= 0.000001) return {value, 0};
    return {value, speed > 0 ? 255 : 1};
}

CameraMonitor::CameraMonitor(const CameraLink& link) : link_(link) {
    people_timer_.setInterval(200);
    boxes_timer_.setInterval(200);
    preset_timer_.setInterval(1200);
    // At the end no timer that is due may still wait for a camera that doesn't answer.
    const auto runs = [this](QTimer& timer, void (CameraMonitor::*work)()) {
        timer.callOnTimeout(this, [this, work] {
            if (running_) (this->*work)();
        });
    };
    runs(people_timer_, &CameraMonitor::pollPeople);
    runs(boxes_timer_, &CameraMonitor::pollDrawnBoxes);
    runs(mode_timer_, &CameraMonitor::pollMode);
    runs(preset_timer_, &CameraMonitor::applyPreset);

    moveToThread(&thread_);
    connect(&thread_, &QThread::started, this,
            [this] { mode_timer_.start(AppSettings::instance()->getCameraStatusFreq()); });
    // Timers can only be stopped in their own thread.
    connect(
        &thread_, &QThread::finished, this,
        [this] {
            for (QTimer* timer : {&people_timer_, &boxes_timer_, &mode_timer_, &preset_timer_})
                timer->stop();
        },
        Qt::DirectConnection);
}

CameraMonitor::~CameraMonitor() {
    stop();
}

void CameraMonitor::start() {
    running_ = true;
    thread_.start();
}

void CameraMonitor::stop() {
    running_ = false;
    thread_.quit();
    thread_.wait();
}

void CameraMonitor::post(std::function<void()> work) {
    if (!running_) return;
    QMetaObject::invokeMethod(
        this,
        [this, work = std::move(work)] {
            if (running_) work();
        },
        Qt::QueuedConnection);
}

// Commands

void CameraMonitor::send(const char* what, const std::function<bool()>& request) {
    for (int i = 0; i < kTries && running_; ++i) {
        if (i > 0) QThread::msleep(kRetryPause);
        if (request()) {
            LOG_V() << "set " << what;
            return;
        }
    }
    LOG_E() << "failed to set " << what;
}

void CameraMonitor::MovePanTilt(double pan, double tilt) {
    post([=, this] {
        send("pan and tilt speed",
             [&] { return link_.vendor->SetPanTiltSpeed(panTiltSpeed(pan), panTiltSpeed(tilt)); });
    });
}

void CameraMonitor::SetPanTilt(int pan, int tilt) {
    post([=, this] { send("pan tilt", [&] { return link_.vendor->SetPanTiltAbsolute(pan, tilt); }); });
}

void CameraMonitor::SetZoom(int percent) {
    ++changes_;
    post([=, this] { sendZoom(percent); });
}

void CameraMonitor::sendZoom(int percent) {
    send("zoom", [&] { return link_.standard->SetZoom((percent + 5) / 10 * 10); });
    ++changes_;
}

void CameraMonitor::SetRoll(double roll) {
    post([=, this] { send("roll", [&] { return link_.standard->SetRoll(static_cast<int>(roll)); }); });
}

void CameraMonitor::ResetPanTiltZoom(int min_zoom) {
    SetPanTilt(0, 0);
    SetZoom(min_zoom);
}

void CameraMonitor::SetPresetPositionParams(VideoMode mode, const VideoModeAuxiliaryData& preset) {
    post([=, this] {
        preset_mode_ = mode;
        preset_ = preset;
        if (!preset_timer_.isActive()) preset_timer_.start();
    });
}

void CameraMonitor::applyPreset() {
    if (preset_mode_ != mode_) {
        if (!link_.vendor->SetVideoMode(static_cast<std::int32_t>(preset_mode_), preset_)) {
            LOG_E() << "failed to set video mode: " << static_cast<int>(preset_mode_);
            return;
        }
        ++changes_;
    }
    const bool keeps_zoom = uvc::CompareFirmwareVersion(link_.version.toStdString());
    if (!keeps_zoom && preset_.zoom > 0) {
        if (preset_mode_ != mode_) return;  // The camera is still on its way.
        sendZoom(preset_.zoom);
    }
    preset_timer_.stop();
}

// Questions

void CameraMonitor::SetCheckTrack(bool check) {
    post([=, this] {
        if (check) return people_timer_.start();
        people_timer_.stop();
        emit checkTrackObjTimerStopped();
    });
}

void CameraMonitor::SetCheckDrawRects(bool check) {
    post([=, this] { check ? boxes_timer_.start() : boxes_timer_.stop(); });
}

void CameraMonitor::modeWasChanged() {
    ++changes_;
    post([this] {
        ++changes_;
        mode_timer_.start();
    });
}

void CameraMonitor::pollPeople() {
    std::vector<uvc::UVCRect> people;
    const bool answered = link_.isFirstModel() ? link_.vendor->GetTrackObjectsV1(people)
                                               : link_.vendor->GetTrackObjects(people);
    if (!answered) {
        LOG_E() << "failed to get track obj list";
    } else if (!people.empty()) {
        without_people_.invalidate();
    } else if (!without_people_.isValid()) {
        without_people_.start();
    } else if (without_people_.hasExpired(60000)) {
        without_people_.invalidate();
        people_timer_.stop();
        emit checkTrackObjTimerStopped();
        return;
    }
    emit gotRect(people);
}

void CameraMonitor::pollDrawnBoxes() {
    std::int32_t type = 0;
    std::vector<uvc::DrawBoxInfo> boxes;
    if (link_.vendor->GetDrawBoxInfo(type, boxes)) {
        emit gotDrawRects(boxes);
    } else {
        LOG_E() << "failed to get draw boxes";
    }
}

void CameraMonitor::pollMode() {
    if (!unanswered_.isValid()) unanswered_.start();
    const unsigned stamp = changes_;
    std::int32_t mode = 0;
    VideoModeAuxiliaryData report;
    if (!link_.vendor->GetVideoMode(mode, report)) return notAnswered();

    for (QElapsedTimer* clock : {&unanswered_, &since_rescan_, &since_poll_})
        clock->start();
    if (mode == kModeUnknown) return;
    mode_ = static_cast<VideoMode>(mode);
    emit gotVideoMode(mode_, report, stamp);
}

void CameraMonitor::notAnswered() {
    LOG_E() << "failed to get video mode";
    mode_ = VideoMode::Normal;
    // After a pause in the polling nobody knows how long the camera has been away.
    if (since_poll_.isValid() && since_poll_.hasExpired(2000)) unanswered_.start();
    since_poll_.start();
    if (since_rescan_.isValid() && since_rescan_.hasExpired(5000)) {
        since_rescan_.start();
        emit rescanDevice();
    }
    if (unanswered_.hasExpired(10000)) {
        unanswered_.start();
        emit uvcConnectFailed();
    }
}

void CameraMonitor::FetchCameraEvents() {
    post([this] {
        std::vector<std::string> events;
        if (link_.vendor->TransferCameraData(events)) emit gotCameraEvents(events);
    });
}

}  // namespace Webcam

#include "moc_camera_monitor.cpp"
