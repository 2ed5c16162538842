#pragma once

#include <QTimer>
#include <array>
#include <map>

#include "uvc/uvc_camera_extend.h"

namespace Webcam {

class CameraKorva;

/// Gestures by their number in the camera.
enum class HandGesture { Ok = 0, Palm = 1, L = 2, V = 3, Rock = 4 };

/// The camera's switches and small settings. They live in the camera: a value changes here when the camera
/// accepted it, and a refused one leaves no trace but a line in the log.
class CameraSwitches {
public:
    explicit CameraSwitches(CameraKorva& camera);

    /// Reads everything from the camera; false when a value that must be known couldn't be read.
    bool Init();
    /// Gestures that hang on the master switch go off with it. Runs after initialisation.
    void switchOffOrphanedGestures();

    /// The switches that are bits of one word in the camera.
    bool on(uvc::ExtendFunc function) const { return functions_[static_cast<std::size_t>(function)]; }
    void set(uvc::ExtendFunc function, bool on);
    void setAiZoom(bool on, bool is_h5, bool apply_preset);
    void setHdr(bool on, bool is_h5, bool apply_preset);
    void setVerticalMode(bool on) { setAndTell(uvc::ExtendFunc::VerticalMode, on); }
    void setForcedVertical(bool on) { setAndTell(uvc::ExtendFunc::ForcedVertical, on); }
    void setLowResolution(bool on);
    void setSmartAdjustment(bool on);
    /// The mirror was switched by somebody who already told the camera.
    void mirrorSwitched(bool on);

    bool gesture(HandGesture gesture) const { return gestures_[static_cast<std::size_t>(gesture)]; }
    void setGesture(HandGesture gesture, bool on);

    int trackingSpeed() const { return tracking_speed_; }
    void setTrackingSpeed(int speed, bool is_h5);
    /// 1 head, 2 half body, 3 whole body.
    int compositionType() const { return composition_type_; }
    void setCompositionType(int type, bool apply_preset);
    /// 0 automatic, 1 50 Hz, 2 60 Hz.
    int antiFlash() const { return anti_flash_; }
    void setAntiFlash(int type);
    bool horizontalCorrection() const { return horizontal_correction_; }
    void setHorizontalCorrection(bool on);
    /// The camera can't correct any further: the user is told once after each time it was switched on.
    void horizontalCorrectionExceeded();
    /// What the camera says now, taken over without a signal.
    void readHorizontalCorrection();

    bool privacy() const { return privacy_; }
    void setPrivacy(bool on);
    /// From the camera's regular report, which is one question late.
    void privacyReported(bool on);

    // Changed in the camera by somebody else. False when the camera didn't answer.
    bool rereadGestures();
    bool rereadTrackingSpeed();
    bool rereadCompositionType();
    bool rereadAntiFlash();
    bool rereadHorizontalCorrection();
    /// Takes one switch out of the word that holds them all; true when it changed.
    bool takeOver(uvc::ExtendFunc function, const std::map<int, bool>& word);

private:
    bool send(uvc::ExtendFunc function, bool on);
    bool store(uvc::ExtendFunc function, bool on);
    /// Like set, but whoever asked is answered with a signal also when nothing changes.
    void setAndTell(uvc::ExtendFunc function, bool on);

    CameraKorva& camera_;
    std::array<bool, 16> functions_{};
    std::array<bool, 5> gestures_{};
    int tracking_speed_ = 1;
    int composition_type_ = 1;
    int anti_flash_ = 0;
    bool horizontal_correction_ = false;
    bool warn_of_horizontal_limit_ = false;
    bool privacy_ = false;
    bool next_privacy_is_old_ = false;
    QTimer after_privacy_;
};

}  // namespace Webcam
