#include "desktop/camera/motion/pan_tilt_zoom.h"

#include <algorithm>
#include <chrono>
#include <cmath>

#include "desktop/camera/camera_korva.h"
#include "desktop/common/log.h"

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

/// Fast inputs share one command in 100 ms, over all cameras.
class Pace {
public:
    bool tooSoon() const { return Clock::now() - last_ <= std::chrono::milliseconds(100); }
    void note() { last_ = Clock::now(); }

private:
    using Clock = std::chrono::steady_clock;
    Clock::time_point last_ = Clock::now() - std::chrono::hours(1);
};

Pace move_pace;
Pace zoom_pace;
Pace drag_pace;

}  // namespace

PanTiltZoom::PanTiltZoom(CameraKorva& camera)
    : camera_(camera), late_move_(&camera), late_zoom_(&camera), stop_step_(&camera), report_zoom_(&camera) {
    for (QTimer* timer : {&late_move_, &late_zoom_, &stop_step_, &report_zoom_})
        timer->setSingleShot(true);
    for (QTimer* timer : {&late_move_, &late_zoom_, &stop_step_})
        timer->setInterval(100);
    report_zoom_.setInterval(5000);

    late_move_.callOnTimeout(&camera, [this] { camera_.monitor().MovePanTilt(late_pan_, late_tilt_); });
    stop_step_.callOnTimeout(&camera, [this] { camera_.monitor().MovePanTilt(0, 0); });
    late_zoom_.callOnTimeout(&camera, [this] {
        sendZoom(late_zoom_percent_);
        emit camera_.zoomChanged();
    });
    report_zoom_.callOnTimeout(&camera,
                               [this] { camera_.events().zoomed(zoom_reason_, zoom_start_, zoom_); });
}

bool PanTiltZoom::Init() {
    const CameraLink& link = camera_.link();
    host_pitch_ = camera_.modes().report().hostpitch;
    bool complete = true;
    uvc::UVCControlRange range;
    if (link.standard->GetZoomRange(range)) {
        min_zoom_ = range.min;
        zoom_ = range.value;
    } else {
        LOG_E() << "Init zoom info failed";
        complete = false;
    }
    std::int32_t roll = 0;
    if (link.standard->GetRoll(roll)) {
        roll_ = roll / 10.0;
    } else {
        LOG_E() << "failed to get roll value from uvc";
        complete = false;
    }
    return complete;
}

bool PanTiltZoom::enablePanTilt() const {
    const VideoMode mode = camera_.modes().mode();
    if (camera_.isHostCamera() && (mode == VideoMode::DeskView || mode == VideoMode::AutoFraming))
        return false;
    return enableZoom() && mode != VideoMode::OverheadShot;
}

bool PanTiltZoom::enableZoom() const {
    return !camera_.whiteBoardMode() && !camera_.smartWhiteMode();
}

// Pan and tilt

void PanTiltZoom::movePanTiltContinuous(double pan, double tilt, bool is_h5) {
    if (camera_.isHostCamera()) return;
    late_move_.stop();
    late_pan_ = quantised(pan);
    late_tilt_ = quantised(tilt);
    if (isZero(pan) && isZero(tilt)) return camera_.monitor().MovePanTilt(0, 0);

    camera_.modes().movedByHand();
    if (move_pace.tooSoon()) {
        late_move_.start();
    } else {
        move_pace.note();
        camera_.monitor().MovePanTilt(late_pan_, late_tilt_);
    }
    emit camera_.presetSceneCancelSelected();
    camera_.events().joystickMoved(false, is_h5);
}

void PanTiltZoom::addPanTilt(double pan, double tilt, bool is_h5) {
    LOG_I() << "addPanTilt pan:" << pan << "; tilt: " << tilt;
    camera_.modes().movedByHand();
    if (camera_.link().vendor->SetPanTiltSpeed(panTiltSpeed(pan), panTiltSpeed(tilt))) {
        stop_step_.start();
    } else {
        LOG_E() << "failed to add pan tilt";
    }
    emit camera_.presetSceneCancelSelected();
    camera_.events().joystickMoved(true, is_h5);
}

void PanTiltZoom::dragMovePanTilt(double pan, double tilt) {
    const bool stops = isZero(pan) && isZero(tilt);
    if (!stops && drag_pace.tooSoon()) return;
    drag_pace.note();
    if (camera_.mirrorChecked()) pan = -pan;
    if (!differ(pan, drag_pan_) && !differ(tilt, drag_tilt_)) return;
    camera_.modes().movedByHand();
    sendDrag(pan, tilt);
    emit camera_.presetSceneCancelSelected();
}

/// Lets the movement run out instead of stopping it dead.
void PanTiltZoom::dragDropTransition() {
    while (drag_pan_ * drag_tilt_ != 0)
        sendDrag(std::trunc(drag_pan_ / 1.5), std::trunc(drag_tilt_ / 1.5));
    camera_.modes().movedByHand();
    sendDrag(0, 0);
}

void PanTiltZoom::sendDrag(double pan, double tilt) {
    drag_pan_ = pan;
    drag_tilt_ = tilt;
    camera_.monitor().MovePanTilt(pan, tilt);
}

void PanTiltZoom::MoveToPanTiltAbsolute(int pan_degrees, int tilt_degrees) {
    sendPosition(pan_degrees * 10, tilt_degrees * 10);
}

void PanTiltZoom::SetVideoModePosition(float yaw, float pitch) {
    sendPosition(static_cast<int>(yaw), static_cast<int>(pitch));
}

void PanTiltZoom::sendPosition(int yaw, int pitch) {
    VideoModeAuxiliaryData data;
    data.yaw = yaw;
    data.pitch = pitch;
    if (!camera_.link().vendor->SetVideoMode(camera_.videoMode(), data))
        LOG_E() << "failed to move the gimbal";
}

// Zoom

void PanTiltZoom::setZoom(double factor) {
    const int percent =
        nearestTen(static_cast<int>(std::clamp(factor * 100, 1.0 * kMinZoom, 1.0 * kMaxZoom)));
    late_zoom_.stop();
    if (percent != zoom_) {
        if (!camera_.monitor().running()) return;
        if (zoom_pace.tooSoon()) {
            late_zoom_percent_ = percent;
            late_zoom_.start();
        } else {
            sendZoom(percent);
        }
    }
    emit camera_.zoomChanged();
}

void PanTiltZoom::sendZoom(int percent) {
    zoom_pace.note();
    reportZoomLater("app");
    zoom_ = percent;
    camera_.monitor().SetZoom(percent);
    emit camera_.appZoomChanged(percent, camera_.modes().mode(), camera_.aiZoomChecked());
}

void PanTiltZoom::stepZoom(int percent) {
    setZoom((zoom_ + percent) / 100.0);
    emit camera_.presetSceneCancelSelected();
}

void PanTiltZoom::zoomReported(int percent) {
    percent = nearestTen(std::clamp(percent, kMinZoom, kMaxZoom));
    if (percent != zoom_) {
        reportZoomLater("gesture");
        zoom_ = percent;
        emit camera_.cameraZoomChanged(percent, camera_.modes().mode(), camera_.aiZoomChecked(),
                                       camera_.autoFramingMode(), camera_.modes().report());
    }
    emit camera_.zoomChanged();
}

/// One usage event for all that changes within its timer.
void PanTiltZoom::reportZoomLater(const char* reason) {
    if (report_zoom_.isActive()) return;
    zoom_reason_ = reason;
    zoom_start_ = zoom_;
    report_zoom_.start();
}

// Roll and desk view

void PanTiltZoom::setRoll(double degrees) {
    if (!differ(degrees, roll_)) return;
    if (!camera_.link().standard->SetRoll(static_cast<int>(degrees * 10))) {
        LOG_E() << "failed to set roll value: " << degrees;
        return;
    }
    LOG_V() << "set roll value: " << degrees;
    camera_.update(roll_, degrees, &CameraKorva::rollChanged);
    camera_.events().settingsAdjusted(false);
}

double PanTiltZoom::pitch() const {
    return std::floor((host_pitch_ - kSteepestAngle) / kAnglePerPitch + kMinPitch + 0.5);
}

void PanTiltZoom::setPitch(double pitch, const std::string& operation) {
    const double angle = (pitch - kMinPitch) * kAnglePerPitch + kSteepestAngle;
    uvc::UVCCameraExtendZeruzezera& camera = *camera_.link().vendor;
    std::int32_t mode = 0;
    VideoModeAuxiliaryData data;
    bool done = camera.GetVideoMode(mode, data);
    if (done) {
        LOG_I() << "set host pitch to " << angle;
        data.hostpitch = static_cast<std::int16_t>(angle);
        done = camera.SetVideoMode(camera_.videoMode(), data);
    }
    if (done) {
        camera_.monitor().outdateReports();
        host_pitch_ = static_cast<float>(angle);
        emit camera_.pitchChanged();
    } else {
        LOG_E() << "failed to set host pitch: " << angle;
    }
    camera_.events().deskViewFinished(done, operation, pitch);
}

void PanTiltZoom::hostPitchReported(float angle) {
    camera_.update(host_pitch_, angle, &CameraKorva::pitchChanged);
}

// The window of a host camera

void PanTiltZoom::setHostPTZX(double x) {
    if (differ(x, host_x_)) camera_.update(host_x_, x, &CameraKorva::hostPTZXChanged);
}

void PanTiltZoom::setHostPTZY(double y) {
    if (differ(y, host_y_)) camera_.update(host_y_, y, &CameraKorva::hostPTZYChanged);
}

void PanTiltZoom::setHostPTZ() {
    const auto x = static_cast<std::uint16_t>(host_x_ * 65535);
    const auto y = static_cast<std::uint16_t>(host_y_ * 65535);
    if (x == sent_host_x_ && y == sent_host_y_) return;
    sent_host_x_ = x;
    sent_host_y_ = y;
    LOG_I() << "set host position to " << x << ", " << y;
    const auto zoom = static_cast<std::uint16_t>(zoom_);
    if (!camera_.link().vendor->SetHostPtz({zoom, x, y, kHostMoveValue, kHostMoveValue})) {
        LOG_E() << "failed to set host position";
    }
    camera_.monitor().outdateReports();
    emit camera_.hostPTZChanged();
    camera_.events().windowMoved();
}

void PanTiltZoom::hostPositionReported(std::uint16_t x, std::uint16_t y) {
    // Somebody else moved it: what was sent last may be wanted again.
    if (x != sent_host_x_ || y != sent_host_y_) sent_host_x_ = sent_host_y_ = 0;
    host_x_ = x / 65535.0;
    host_y_ = y / 65535.0;
    emit camera_.hostPTZXChanged();
    emit camera_.hostPTZYChanged();
    emit camera_.hostPTZChanged();
    emit camera_.useHostPresetChanged();
}

// Back to the start

void PanTiltZoom::resetPTZ(bool is_h5) {
    LOG_I() << "reset ptz clicked";
    switch (camera_.modes().mode()) {
        case VideoMode::AutoTracking:
        case VideoMode::AutoFraming:
            if (!resetTrackedPosition()) return;
            break;
        case VideoMode::OverheadShot:
        case VideoMode::DeskView:
            if (!resetDeskPosition()) return;
            break;
        default:
            if (!camera_.monitor().running()) return;
            late_zoom_.stop();
            camera_.monitor().ResetPanTiltZoom(min_zoom_);
            zoom_ = min_zoom_;
            emit camera_.zoomChanged();
    }
    emit camera_.presetSceneCancelSelected();
    camera_.events().positionReset(is_h5);
}

/// The camera goes on following: only what the user added to that is taken back.
bool PanTiltZoom::resetTrackedPosition() {
    if (camera_.isHostCamera()) return false;
    if (!camera_.link().vendor->SetPtzBias(kBiasReset, kBiasReset)) LOG_E() << "reset bias failed";
    if (!camera_.aiZoomChecked()) setZoom(1);
    return true;
}

bool PanTiltZoom::resetDeskPosition() {
    uvc::UVCCameraExtendZeruzezera& camera = *camera_.link().vendor;
    std::int32_t mode = 0;
    VideoModeAuxiliaryData data;
    if (!camera.GetVideoMode(mode, data)) {
        LOG_E() << "failed to get video mode";
        return false;
    }
    data.whiteboard_extend_data.resize(36);
    data.yaw = 0;
    data.pitch = camera_.deskViewMode() ? -450 : -802;
    data.roll = 0;
    data.zoom = 100;
    if (!camera.SetVideoMode(camera_.videoMode(), data)) {
        LOG_E() << "failed to set video mode: " << camera_.videoMode();
        return false;
    }
    return true;
}

}  // namespace Webcam
