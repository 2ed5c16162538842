#pragma once

#include <QDeadlineTimer>
#include <array>
#include <map>

#include "desktop/camera/camera_part.h"

namespace Webcam {

class CameraMonitor;
class CameraPicture;

/// Gestures by their number in the camera.
enum class HandGesture { Ok = 0, Palm = 1, L = 2, V = 3, Rock = 4 };
inline constexpr HandGesture kHandGestures[] = {HandGesture::Palm, HandGesture::L, HandGesture::V,
                                                HandGesture::Ok, HandGesture::Rock};

/// The camera's switches and small settings. They live in the camera: a value changes here when the camera
/// accepted it, and a refused one leaves no trace but a line in the log.
class CameraSwitches : public CameraPart {
    Q_OBJECT

public:
    /// How much of a person AI zoom shows, by the camera's numbers.
    enum Composition : int { Head = 1, HalfBody = 2, WholeBody = 3 };
    Q_ENUM(Composition)

    /// All that this part knows of the camera.
    struct Values {
        std::array<bool, 16> functions{};
        std::array<bool, 5> gestures{};
        int trackingSpeed = 1;
        int compositionType = Head;
        int antiFlash = 0;
        bool horizontalCorrection = false;
        bool privacy = false;
    };

    CameraSwitches(const CameraLink& link, CameraMonitor& monitor, CameraPicture& picture)
        : CameraPart(link), monitor_(monitor), picture_(picture) {}

    [[nodiscard]] const Values& values() const { return values_; }
    /// Takes these values as the camera's without sending them, and tells those that differ.
    void adopt(const Values& values);

    /// Reads everything from the camera; false when a value that must be known couldn't be read.
    [[nodiscard]] bool Init();
    /// Gestures that hang on the master switch go off with it. Runs after initialisation.
    void switchOffOrphanedGestures();

    /// The switches that are bits of one word in the camera.
    bool on(uvc::ExtendFunc function) const { return values_.functions[static_cast<std::size_t>(function)]; }
    void set(uvc::ExtendFunc function, bool on);
    void setAiZoom(bool on, Asker asker = Asker::User);
    void setHdr(bool on, Asker asker = Asker::User);
    void setVerticalMode(bool on) { setAndTell(uvc::ExtendFunc::VerticalMode, on); }
    void setForcedVertical(bool on) { setAndTell(uvc::ExtendFunc::ForcedVertical, on); }
    void setLowResolution(bool on);
    void setSmartAdjustment(bool on);
    /// The mirror was switched by somebody who already told the camera.
    void mirrorSwitched(bool on);

    bool gesture(HandGesture gesture) const { return values_.gestures[static_cast<std::size_t>(gesture)]; }
    void setGesture(HandGesture gesture, bool on);

    int trackingSpeed() const { return values_.trackingSpeed; }
    void setTrackingSpeed(int speed, Asker asker = Asker::User);
    /// A Composition.
    int compositionType() const { return values_.compositionType; }
    void setCompositionType(int type, Asker asker = Asker::User);
    /// 0 automatic, 1 50 Hz, 2 60 Hz.
    int antiFlash() const { return values_.antiFlash; }
    void setAntiFlash(int type);
    bool horizontalCorrection() const { return values_.horizontalCorrection; }
    void setHorizontalCorrection(bool on);
    /// The camera can't correct any further: the user is told once after each time it was switched on.
    void horizontalCorrectionExceeded();
    /// At the start and after a change of mode, which may switch it.
    void readHorizontalCorrection();

    bool privacy() const { return values_.privacy; }
    void setPrivacy(bool on);
    /// Takes the value from the camera's regular report, which lags by one question.
    void privacyReported(bool on);

    // Changed in the camera by somebody else. False when the camera didn't answer.
    [[nodiscard]] bool rereadGestures();
    [[nodiscard]] bool rereadTrackingSpeed();
    [[nodiscard]] bool rereadCompositionType();
    [[nodiscard]] bool rereadAntiFlash();
    [[nodiscard]] bool rereadHorizontalCorrection();
    /// Takes one switch out of the word that holds them all; true when it changed.
    bool takeFunction(uvc::ExtendFunc function, const std::map<int, bool>& word);

signals:
    void functionChanged(uvc::ExtendFunc function);
    void gestureChanged(Webcam::HandGesture gesture);
    void trackingSpeedChanged();
    void compositionTypeChanged();
    void antiFlashChanged();
    void horizontalCorrectionChanged();
    void horizontalLimitReached();
    void privacyChanged();

private:
    bool send(uvc::ExtendFunc function, bool on);
    bool store(uvc::ExtendFunc function, bool on);
    /// Like set, but whoever asked is answered with a signal also when nothing changes.
    void setAndTell(uvc::ExtendFunc function, bool on);
    void storeGesture(HandGesture gesture, bool on);
    void storeHorizontalCorrection(bool on);
    void storePrivacy(bool on);

    CameraMonitor& monitor_;
    CameraPicture& picture_;
    Values values_;
    bool warnOfHorizontalLimit_ = false;
    bool nextPrivacyIsOld_ = false;
    QDeadlineTimer privacyIgnored_;  ///< The camera takes a second to leave its privacy mode.
};

}  // namespace Webcam
