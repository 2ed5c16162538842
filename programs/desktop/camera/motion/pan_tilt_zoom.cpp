#include "desktop/camera/motion/pan_tilt_zoom.h"

#include <algorithm>
#include <cmath>

#include "desktop/camera/device/camera_monitor.h"
#include "desktop/camera/motion/video_modes.h"
#include "desktop/camera/settings/camera_settings.h"
#include "desktop/common/log.h"
#include "uvc/uvc_camera.h"
#include "uvc/uvc_camera_extend.h"

namespace Webcam {

using uvc::VideoModeAuxiliaryData;

namespace {

constexpr int kMinZoom = 100;
constexpr int kMaxZoom = 400;
constexpr std::int16_t kBiasReset = 32767;
constexpr std::uint8_t kHostMoveValue = 20;

/// The scale of the desk-view pitch in the user interface against the camera's angles.
constexpr double kMinPitch = 10;
constexpr double kSteepestAngle = -800;
constexpr double kAnglePerPitch = 10;
/// Where a reset points the camera, in its own angles.
constexpr int kDeskViewAngle = -450;
constexpr int kOverheadAngle = -802;

bool isZero(double value) {
    return std::abs(value) <= 0.000001;
}
bool differ(double a, double b) {
    return !isZero(a - b);
}

/// A joystick has two speeds each way.
double quantised(double speed) {
    if (isZero(speed)) return speed;
    return std::copysign(std::abs(speed) > 0.5 ? 0.8 : 0.4, speed);
}

int nearestTen(int percent) {
    return (percent + 5) / 10 * 10;
}

}  // namespace

PanTiltZoom::PanTiltZoom(const CameraLink& link, CameraMonitor& monitor, const CameraSettings& settings,
                         VideoModes& modes)
    : CameraPart(link), monitor_(monitor), settings_(settings), modes_(modes) {
    for (QTimer* timer : {&lateMove_, &lateZoom_, &stopStep_}) {
        timer->setSingleShot(true);
        timer->setInterval(kPace);
    }
    lateMove_.callOnTimeout(this, [this] { monitor_.MovePanTilt(latePan_, lateTilt_); });
    stopStep_.callOnTimeout(this, [this] { monitor_.MovePanTilt(0, 0); });
    lateZoom_.callOnTimeout(this, [this] {
        sendZoom(lateZoomPercent_);
        emit zoomChanged();
    });
}

bool PanTiltZoom::Init() {
    bool complete = true;
    uvc::UVCControlRange range{.min = kMinZoom, .max = kMaxZoom, .value = kMinZoom};  // If it can't be read.
    if (link_.standard->GetZoomRange(range)) {
        minZoom_ = range.min;
        maxZoom_ = range.max;
        zoom_ = std::max(range.value, range.min);  // It is 0 when the camera told only the range.
    } else {
        LOG_E() << "Init zoom info failed";
        complete = false;
    }
    return complete;
}

bool PanTiltZoom::enablePanTilt() const {
    const VideoMode mode = modes_.mode();
    if (link_.can(Capability::MovableWindow) &&
        (mode == VideoMode::DeskView || mode == VideoMode::AutoFraming))
        return false;
    return enableZoom() && mode != VideoMode::OverheadShot;
}

bool PanTiltZoom::enableZoom() const {
    return modes_.mode() != VideoMode::WhiteBoard && !isSmartWhiteBoard(modes_.mode());
}

void PanTiltZoom::adoptZoom(int percent) {
    lateZoom_.stop();
    update(zoom_, percent, &PanTiltZoom::zoomChanged);
}

void PanTiltZoom::gimbalCheckFailed() {
    if (!std::exchange(gimbalFailureTold_, true)) emit gimbalFailed();
}

// Pan and tilt

void PanTiltZoom::movePanTiltContinuous(double pan, double tilt, Asker asker) {
    if (link_.can(Capability::MovableWindow)) return;
    lateMove_.stop();
    latePan_ = quantised(pan);
    lateTilt_ = quantised(tilt);
    if (isZero(pan) && isZero(tilt)) return monitor_.MovePanTilt(0, 0);

    movedByHand();
    if (movePace_.tooSoon()) {
        lateMove_.start();
    } else {
        movePace_.note();
        monitor_.MovePanTilt(latePan_, lateTilt_);
    }
    emit presetLeft();
    emit turned(asker);
}

void PanTiltZoom::addPanTilt(double pan, double tilt, Asker asker) {
    LOG_I() << "addPanTilt pan:" << pan << "; tilt: " << tilt;
    movedByHand();
    stepWaits_ = true;
    const auto send = [&vendor = *link_.vendor, pan, tilt] {
        return vendor.SetPanTiltSpeed(panTiltSpeed(pan), panTiltSpeed(tilt));
    };
    monitor_.follow("step", send, [this](bool taken) {
        if (!taken) LOG_E() << "failed to add pan tilt";
        stepWaits_ = false;
        stopStep_.start();  // Also after a failure: a camera that didn't answer may turn all the same.
    });
    emit presetLeft();
    emit stepped(asker);
}

void PanTiltZoom::dragMovePanTilt(double pan, double tilt) {
    const bool stops = isZero(pan) && isZero(tilt);
    if (!stops && dragPace_.tooSoon()) return;
    dragPace_.note();
    if (settings_.on(CameraSetting::Mirror)) pan = -pan;
    if (!differ(pan, dragPan_) && !differ(tilt, dragTilt_)) return;
    movedByHand();
    sendDrag(pan, tilt);
    emit presetLeft();
}

/// Lets the movement run out instead of stopping it dead.
void PanTiltZoom::dragDropTransition() {
    while (dragPan_ * dragTilt_ != 0)
        sendDrag(std::trunc(dragPan_ / 1.5), std::trunc(dragTilt_ / 1.5));
    movedByHand();
    sendDrag(0, 0);
}

void PanTiltZoom::sendDrag(double pan, double tilt) {
    dragPan_ = pan;
    dragTilt_ = tilt;
    monitor_.MovePanTilt(pan, tilt);
}

void PanTiltZoom::stopAndWait() {
    const bool turns = latePan_ != 0 || lateTilt_ != 0 || dragPan_ != 0 || dragTilt_ != 0;
    if (link_.can(Capability::MovableWindow) || !(turns || stepWaits_ || stopStep_.isActive())) return;
    // The monitor drops what it hasn't sent yet, so no earlier speed can follow the stop.
    monitor_.stop();
    for (int tries = 0; tries < 3; ++tries)
        if (link_.vendor->SetPanTiltSpeed(panTiltSpeed(0), panTiltSpeed(0))) return;
    LOG_E() << "failed to stop the gimbal";
}

void PanTiltZoom::MoveToPanTiltAbsolute(int panDegrees, int tiltDegrees) {
    sendPosition(panDegrees * 10, tiltDegrees * 10);
}

void PanTiltZoom::SetVideoModePosition(float yaw, float pitch) {
    sendPosition(static_cast<int>(yaw), static_cast<int>(pitch));
}

void PanTiltZoom::sendPosition(int yaw, int pitch) {
    VideoModeAuxiliaryData data;
    data.yaw = yaw;
    data.pitch = pitch;
    const auto send = [this, mode = modes_.mode(), data] { return link_.sendMode(mode, data); };
    monitor_.follow("position", send, [](bool) {});
}

// Zoom

void PanTiltZoom::setZoom(double factor) {
    const double wanted = factor * 100 + 0.000001;  // 1.15 * 100 is just below 115.
    const int percent = nearestTen(static_cast<int>(std::clamp(wanted, 1.0 * kMinZoom, 1.0 * kMaxZoom)));
    lateZoom_.stop();
    if (percent != zoom_) {
        if (!monitor_.running()) return;
        if (zoomPace_.tooSoon()) {
            lateZoomPercent_ = percent;
            lateZoom_.start();
        } else {
            sendZoom(percent);
        }
    }
    emit zoomChanged();
}

void PanTiltZoom::sendZoom(int percent) {
    zoomPace_.note();
    emit zoomBegins(Asker::User, zoom_);
    zoom_ = percent;
    monitor_.SetZoom(percent);
    emit appZoomChanged(percent, modes_.mode(), settings_.on(CameraSetting::AiZoom));
}

void PanTiltZoom::stepZoom(int percent) {
    const int latest = lateZoom_.isActive() ? lateZoomPercent_ : zoom_;
    setZoom((latest + percent) / 100.0);
    emit presetLeft();
}

void PanTiltZoom::zoomReported(int percent) {
    percent = nearestTen(std::clamp(percent, kMinZoom, kMaxZoom));
    if (percent != zoom_) {
        emit zoomBegins(Asker::Camera, zoom_);
        zoom_ = percent;
        emit cameraZoomChanged(percent, modes_.mode(), settings_.on(CameraSetting::AiZoom),
                               modes_.mode() == VideoMode::AutoFraming, modes_.report());
    }
    emit zoomChanged();
}

// Desk view

float PanTiltZoom::hostPitch() const {
    return modes_.deskViewAngle();
}

double PanTiltZoom::pitch() const {
    return std::floor((hostPitch() - kSteepestAngle) / kAnglePerPitch + kMinPitch + 0.5);
}

void PanTiltZoom::setPitch(double pitch, const std::string& operation) {
    const double angle = (pitch - kMinPitch) * kAnglePerPitch + kSteepestAngle;
    modes_.sendDeskViewAngle(static_cast<float>(angle),
                             [=, this](bool taken) { emit pitchSent(taken, operation, pitch); });
}

// The window of a host camera

void PanTiltZoom::setHostPTZX(double x) {
    if (differ(x, hostX_)) update(hostX_, x, &PanTiltZoom::hostPTZXChanged);
}

void PanTiltZoom::setHostPTZY(double y) {
    if (differ(y, hostY_)) update(hostY_, y, &PanTiltZoom::hostPTZYChanged);
}

void PanTiltZoom::setHostPTZ() {
    const auto x = static_cast<std::uint16_t>(hostX_ * 65535);
    const auto y = static_cast<std::uint16_t>(hostY_ * 65535);
    if (x == sentHostX_ && y == sentHostY_) return;
    sentHostX_ = x;
    sentHostY_ = y;
    LOG_I() << "set host position to " << x << ", " << y;
    const uvc::UVCHostPtz position{static_cast<std::uint16_t>(zoom_), x, y, kHostMoveValue, kHostMoveValue};
    const auto send = [&vendor = *link_.vendor, position] { return vendor.SetHostPtz(position); };
    monitor_.follow("host position", send, [](bool taken) {
        if (!taken) LOG_E() << "failed to set host position";
    });
    emit hostPTZChanged();
    emit windowMoved();
}

void PanTiltZoom::hostPositionReported(std::uint16_t x, std::uint16_t y) {
    // Somebody else moved it: what was sent last may be wanted again.
    if (x != sentHostX_ || y != sentHostY_) sentHostX_ = sentHostY_ = 0;
    hostX_ = x / 65535.0;
    hostY_ = y / 65535.0;
    emit hostPTZXChanged();
    emit hostPTZYChanged();
    emit hostPTZChanged();
    emit useHostPresetChanged();
}

// Back to the start

void PanTiltZoom::resetPTZ(Asker asker) {
    LOG_I() << "reset ptz clicked";
    switch (modes_.mode()) {
        case VideoMode::AutoTracking:
        case VideoMode::AutoFraming:
            if (!resetTrackedPosition()) return;
            break;
        case VideoMode::OverheadShot:
        case VideoMode::DeskView:
            return resetDeskPosition(asker);
        default:
            if (!monitor_.running()) return;
            lateZoom_.stop();
            monitor_.ResetPanTiltZoom(minZoom_);
            zoom_ = minZoom_;
            emit zoomChanged();
    }
    noteReset(asker);
}

void PanTiltZoom::noteReset(Asker asker) {
    emit presetLeft();
    emit positionReset(asker);
}

/// The camera goes on following: only what the user added to that is taken back.
bool PanTiltZoom::resetTrackedPosition() {
    if (link_.can(Capability::MovableWindow)) return false;
    const auto send = [&vendor = *link_.vendor] { return vendor.SetPtzBias(kBiasReset, kBiasReset); };
    monitor_.follow("bias", send, [](bool taken) {
        if (!taken) LOG_E() << "reset bias failed";
    });
    if (!settings_.on(CameraSetting::AiZoom)) setZoom(1);
    return true;
}

void PanTiltZoom::resetDeskPosition(Asker asker) {
    const auto send = [&link = link_, mode = modes_.mode()] {
        std::optional<ModeReport> report = link.readMode();
        if (!report) return false;
        VideoModeAuxiliaryData& data = report->data;
        data.whiteboard_extend_data.resize(36);
        data.yaw = 0;
        data.pitch = mode == VideoMode::DeskView ? kDeskViewAngle : kOverheadAngle;
        data.roll = 0;
        data.zoom = 100;
        return link.sendMode(mode, data);
    };
    monitor_.follow("position", send, [=, this](bool taken) {
        if (taken) noteReset(asker);
    });
}

}  // namespace Webcam

#include "moc_pan_tilt_zoom.cpp"
