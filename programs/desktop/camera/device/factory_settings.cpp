/*
 * Sends one default after another to a camera and gathers what it has afterwards.
 * sendFactorySettings runs a Sequence on the caller's thread: its parts start from the known
 * values, send the defaults and are read back into the outcome. Zoom, roll and the desk view angle
 * have no such part, so they are sent directly and noted when the camera takes them. Which
 * settings are sent depends on ExtendedSettings.
 */
#include "desktop/camera/device/factory_settings.h"

#include "desktop/camera/device/camera_monitor.h"
#include "desktop/common/log.h"
#include "uvc/impatience.h"

namespace Webcam {
namespace {

using uvc::ExtendFunc;

/// After so many time-outs in a row the whole camera is silent, not one setting.
constexpr int kTimeOuts = 3;

/// Sends the settings through parts of its own, which nobody listens to: the camera's real parts belong to
/// the GUI thread.
class Sequence {
public:
    Sequence(const CameraLink& link, CameraMonitor& monitor, const KnownSettings& before)
        : link_(link), monitor_(monitor), known_(before) {
        // Without this the parts would go by their own initial values instead of what the camera
        // has now.
        picture_.adopt(before.picture);
        looks_.adopt(before.looks);
        switches_.adopt(before.switches);
        sound_.adopt(before.sound);
    }

    ResetOutcome run() {
        const bool lowersResolution = link_.can(Capability::ExtendedSettings);
        if (lowersResolution) link_.vendor->SetLowerResolutionMode(1);
        const bool answers = sendSettings();
        // Tried with a silent camera too: it must not stay in its lower resolution.
        if (lowersResolution) link_.vendor->SetLowerResolutionMode(0);
        monitor_.outdateReports();
        // What the parts hold after sending, also when the sequence was broken off. The other
        // values already stand in known_.
        known_.picture = picture_.values();
        known_.looks = looks_.values();
        known_.switches = switches_.values();
        known_.sound = sound_.values();
        return {.settings = known_, .brokenOff = !answers};
    }

private:
    /// Returns whether the camera still answers at the end.
    bool sendSettings() {
        // Lasts until this function returns, so it covers the question for the mode below, but not
        // the SetLowerResolutionMode(0) in run().
        const uvc::Impatience impatience(kTimeOuts);
        link_.can(Capability::ExtendedSettings) ? resetSecondGeneration() : resetFirstModel();
        // A refused setting doesn't count as silence: this last question alone decides about
        // brokenOff.
        return link_.readMode().has_value();
    }

    void resetFirstModel() {
        LOG_V() << "RESET Ostrel1 CameraSettings";
        picture_.resetImageSettings(Asker::Reset);
        switches_.set(ExtendFunc::AllGestures, true);
        for (const HandGesture gesture : kHandGestures)
            if (gesture != HandGesture::Rock) switches_.setGesture(gesture, true);
        resetCommonSettings();
        resetRoll();
        switches_.setVerticalMode(false);
    }

    void resetSecondGeneration() {
        sound_.setCaptureMode(1, Asker::Reset);
        picture_.setAutoFocusCheckedImp(true, Asker::Reset);
        switches_.setHdr(false, Asker::Reset);
        picture_.resetImageSettings(Asker::Reset);
        const uvc::VideoModeAuxiliaryData defaults;
        // When the camera refuses the mode, the old angle stays in the outcome.
        if (link_.sendMode(VideoMode::Normal, defaults)) known_.deskViewAngle = defaults.hostpitch;

        switches_.set(ExtendFunc::AutoTracking, false);
        switches_.setHorizontalCorrection(false);
        switches_.set(ExtendFunc::SingleTapTracking, true);
        looks_.setFilterMode(0, Asker::Reset);
        looks_.ClearTemplate();
        switches_.set(ExtendFunc::UltimatePrivacy, false);
        switches_.set(ExtendFunc::AllGestures, true);
        for (const HandGesture gesture : kHandGestures)
            switches_.setGesture(gesture, true);
        switches_.setPrivacy(false);
        resetCommonSettings();
        switches_.set(ExtendFunc::VerticalMirror, false);
        // May end in the AutoTracking mode, so it has to follow the Normal mode sent above, which
        // would replace it.
        resetPosition();

        switches_.setVerticalMode(false);
        switches_.setLowResolution(false);
    }

    void resetCommonSettings() {
        switches_.setAiZoom(false, Asker::Reset);
        switches_.setTrackingSpeed(1, Asker::Reset);
        switches_.setAntiFlash(0);
        sound_.setDenoise(true);
        switches_.setCompositionType(CameraSwitches::Head, Asker::Reset);
        switches_.setHdr(false, Asker::Reset);
        switches_.set(ExtendFunc::Mirror, false);
        switches_.setForcedVertical(false);
        switches_.setSmartAdjustment(false);
    }

    /// A gimbal looks straight ahead, and then follows whoever it sees.
    void resetPosition() {
        if (!link_.vendor->SetPanTiltAbsolute(0, 0)) LOG_E() << "failed to set pan tilt";
        if (link_.standard->SetZoom(known_.minZoom)) known_.zoom = known_.minZoom;
        resetRoll();
        // Without tracking, the camera stays in the Normal mode that resetSecondGeneration sent
        // first.
        if (!link_.can(Capability::AutoTrack)) return;
        // When the first request is refused, the mode isn't sent at all.
        const bool follows =
            link_.vendor->SetDefaultTrackMode(0) && link_.sendMode(VideoMode::AutoTracking, {});
        if (!follows) LOG_E() << "failed to start tracking";
    }

    void resetRoll() {
        // A roll of 0 costs no request. With a roll of 5, a refusal leaves the 5 in known_.
        if (known_.roll != 0 && link_.standard->SetRoll(0)) known_.roll = 0;
    }

    // The order counts: link_, monitor_ and picture_ must be there before the parts that are built
    // from them.
    const CameraLink& link_;
    CameraMonitor& monitor_;
    KnownSettings known_;
    CameraPicture picture_{link_};
    CameraLooks looks_{link_, picture_};
    CameraSwitches switches_{link_, monitor_, picture_};
    CameraSound sound_{link_};
};

}  // namespace

ResetOutcome sendFactorySettings(const CameraLink& link, CameraMonitor& monitor,
                                 const KnownSettings& before) {
    return Sequence(link, monitor, before).run();
}

}  // namespace Webcam
