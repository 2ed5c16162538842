#include "desktop/camera/motion/mode_buttons.h"

#include "desktop/camera/motion/pan_tilt_zoom.h"
#include "desktop/camera/motion/person_selection.h"
#include "desktop/camera/motion/video_modes.h"
#include "desktop/common/log.h"

namespace Webcam {
namespace {

const char* nameOf(VideoMode button) {
    switch (button) {
        case VideoMode::AutoTracking:
            return "auto track";
        case VideoMode::AutoFraming:
            return "auto framing btn";
        case VideoMode::WhiteBoard:
            return "white board btn";
        case VideoMode::DeskView:
            return "desk view btn";
        default:
            return "overhead shot btn";
    }
}

}  // namespace

ModeButtons::ModeButtons(const CameraLink& link, VideoModes& modes, PanTiltZoom& ptz, PersonSelection& people)
    : CameraPart(link), modes_(modes), ptz_(ptz), people_(people) {
    connect(&people, &PersonSelection::trackingAsked, this, &ModeButtons::smartWhiteBoardDisplaced);
}

void ModeButtons::press(VideoMode button, Asker asker) {
    LOG_I() << nameOf(button) << " clicked";
    if (!showsScene(button)) ptz_.movedByHand();
    modes_.rememberAsPrevious();
    modes_.setAsker(asker);
    button == VideoMode::AutoTracking ? people_.toggleTracking(asker) : toggle(button);
    leavePreset(asker);
}

void ModeButtons::choose(VideoMode mode, Asker asker) {
    // Else the tracking that waits for a person would start later, in place of this mode.
    if (people_.modeChangePending()) people_.exitTracking();
    if (mode == modes_.wanted()) return;
    modes_.send(mode);
    leavePreset(asker);
}

void ModeButtons::toggle(VideoMode button) {
    const bool leaves = modes_.wanted() == button;
    // The camera goes from following one person to framing all without a stop in between.
    const bool endsFollowing =
        button == VideoMode::AutoFraming ? leaves : modes_.wanted() == VideoMode::AutoTracking;
    if (endsFollowing || people_.modeChangePending()) people_.exitTracking();
    if (!leaves) emit smartWhiteBoardDisplaced();
    modes_.send(leaves ? VideoMode::Normal : button);
}

}  // namespace Webcam

#include "moc_mode_buttons.cpp"
