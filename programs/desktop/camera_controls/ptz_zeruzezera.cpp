/*
 * Stands between the panel and whichever camera is active for pan, tilt, zoom and roll. Getters
 * ask the camera and have a fixed value for when there is none, setters hand their values on, and
 * the camera's change signals are relayed. turning_ and dragging_ remember a movement begun here,
 * so that a change of camera can end it on the old one.
 */
#include "desktop/camera_controls/ptz_zeruzezera.h"

#include "desktop/camera/camera_korva.h"
#include "desktop/camera/motion/pan_tilt_zoom.h"
#include "desktop/camera/settings/camera_settings.h"

namespace Webcam {
namespace {

constexpr double kMostRoll = 10;  ///< In degrees.

// Names the part of the camera on which ask and tell call the given member function.
PanTiltZoom& ptz(CameraKorva& camera) {
    return camera.ptz();
}

// A signal of the camera and the one that passes it on. setCamera goes through all rows, so a
// further pair needs no more than a row here.
constexpr std::pair<void (CameraKorva::*)(), void (PtzZeruzezera::*)()> kRelayed[] = {
    {&CameraKorva::zoomChanged, &PtzZeruzezera::zoomChanged},
    {&CameraKorva::hostPTZXChanged, &PtzZeruzezera::hostPTZXChanged},
    {&CameraKorva::hostPTZYChanged, &PtzZeruzezera::hostPTZYChanged},
    {&CameraKorva::pitchChanged, &PtzZeruzezera::pitchChanged},
    {&CameraKorva::rollChanged, &PtzZeruzezera::rollChanged},
    {&CameraKorva::enablePanTiltChanged, &PtzZeruzezera::enablePanTiltChanged},
    {&CameraKorva::enableZoomChanged, &PtzZeruzezera::enableZoomChanged},
};

}  // namespace

void PtzZeruzezera::setCamera(std::shared_ptr<CameraKorva> camera) {
    // Both have to come before replace, while camera_ still leads to the old camera. Afterwards
    // the stop would go to the new one.
    if (turning_) movePanTilt(0, 0);
    if (dragging_) dragDropTransition();
    camera_.replace(camera, *this);
    if (!camera) return;
    for (const auto& [ofCamera, own] : kRelayed) {
        connect(camera.get(), ofCamera, this, own);
        // The new camera's values may differ from the old one's, and without this the panel would
        // show the old ones until the next change.
        emit(this->*own)();
    }
}

void PtzZeruzezera::stopAndWait() {
    camera_.tell(ptz, &PanTiltZoom::stopAndWait);
}

double PtzZeruzezera::zoom() const {
    return camera_.ask(ptz, &PanTiltZoom::zoom, 1.0);
}

double PtzZeruzezera::hostPTZX() const {
    return camera_.ask(ptz, &PanTiltZoom::hostPTZX, 0.5);
}

double PtzZeruzezera::hostPTZY() const {
    return camera_.ask(ptz, &PanTiltZoom::hostPTZY, 0.5);
}

double PtzZeruzezera::pitch() const {
    return camera_.ask(ptz, &PanTiltZoom::pitch, 0.0);
}

// Roll is read and set among the camera's settings, not through PanTiltZoom as zoom and pitch are.
double PtzZeruzezera::roll() const {
    const auto camera = camera_.lock();
    return camera ? camera->settings().value(CameraSetting::Roll) : 0;
}

double PtzZeruzezera::minRoll() const {
    // With a camera the range is -10 to 10. Without one both ends are 0.
    return camera_.lock() ? -kMostRoll : 0;
}

double PtzZeruzezera::maxRoll() const {
    return camera_.lock() ? kMostRoll : 0;
}

bool PtzZeruzezera::enablePanTilt() const {
    return camera_.ask(ptz, &PanTiltZoom::enablePanTilt, false);
}

bool PtzZeruzezera::enableZoom() const {
    return camera_.ask(ptz, &PanTiltZoom::enableZoom, false);
}

void PtzZeruzezera::setZoom(double zoom) {
    camera_.tell(ptz, &PanTiltZoom::setZoom, zoom);
}

void PtzZeruzezera::setHostPTZX(double x) {
    camera_.tell(ptz, &PanTiltZoom::setHostPTZX, x);
}

void PtzZeruzezera::setHostPTZY(double y) {
    camera_.tell(ptz, &PanTiltZoom::setHostPTZY, y);
}

void PtzZeruzezera::setPitch(double v) {
    camera_.tell(ptz, &PanTiltZoom::setPitch, v, "adjustment");
}

void PtzZeruzezera::setRoll(double value) {
    if (const auto camera = camera_.lock()) camera->settings().set(CameraSetting::Roll, value);
}

void PtzZeruzezera::reduceZoom(double reduce_v) {
    camera_.tell(ptz, &PanTiltZoom::zoomOutByStep, reduce_v);
}

void PtzZeruzezera::addZoom(double add_v) {
    camera_.tell(ptz, &PanTiltZoom::zoomInByStep, add_v);
}

void PtzZeruzezera::dragMovePanTilt(double pan_offset, double tilt_offset) {
    dragging_ = true;
    camera_.tell(ptz, &PanTiltZoom::dragMovePanTilt, pan_offset, tilt_offset);
}

void PtzZeruzezera::dragDropTransition() {
    // Test and reset are one step, so a drop is passed on once for each drag, and a second one
    // does nothing.
    if (std::exchange(dragging_, false)) camera_.tell(ptz, &PanTiltZoom::dragDropTransition);
}

void PtzZeruzezera::setHostPTZ() {
    camera_.tell(ptz, &PanTiltZoom::setHostPTZ);
}

void PtzZeruzezera::movePanTilt(double pan_speed, double tilt_speed, Asker asker) {
    // Two zero speeds are the stop. Speeds of 0.5 and 0 set the flag, and 0 and 0 clear it.
    turning_ = pan_speed != 0 || tilt_speed != 0;
    camera_.tell(ptz, &PanTiltZoom::movePanTiltContinuous, pan_speed, tilt_speed, asker);
}

void PtzZeruzezera::addPanTilt(double pan, double tilt, Asker asker) {
    camera_.tell(ptz, &PanTiltZoom::addPanTilt, pan, tilt, asker);
}

void PtzZeruzezera::setPanTilt(int pan, int tilt) {
    camera_.tell(ptz, &PanTiltZoom::MoveToPanTiltAbsolute, pan, tilt);
}

void PtzZeruzezera::resetPTZ(Asker asker) {
    camera_.tell(ptz, &PanTiltZoom::resetPTZ, asker);
}

}  // namespace Webcam

#include "moc_ptz_zeruzezera.cpp"
