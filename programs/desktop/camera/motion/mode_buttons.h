#pragma once

#include "desktop/camera/camera_part.h"

namespace Webcam {

class PanTiltZoom;
class PersonSelection;
class VideoModes;

/// The buttons for tracking, framing, whiteboard, overhead shot and desk view.
class ModeButtons : public CameraPart {
    Q_OBJECT

public:
    ModeButtons(const CameraLink& link, VideoModes& modes, PanTiltZoom& ptz, PersonSelection& people);

    /// Enters the button's mode, or leaves it when the camera is in it.
    void press(VideoMode button, Asker asker);
    /// Enters a mode that was chosen by its name and not by its button.
    void choose(VideoMode mode, Asker asker);

signals:
    /// Another mode is about to be entered, and the smart whiteboard must give way.
    void smartWhiteBoardDisplaced();

private:
    void toggle(VideoMode button);

    VideoModes& modes_;
    PanTiltZoom& ptz_;
    PersonSelection& people_;
};

}  // namespace Webcam
