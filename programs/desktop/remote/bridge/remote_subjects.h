#pragma once

namespace Webcam {

class CameraControls;
class CameraPreviewer;
class CameraZeruzezera;
class TrackForbiddenAreaSurface;
class VirtualCameraZeruzezera;

/// The features that the remote page shows and changes. All of them belong to the GUI thread.
struct RemoteSubjects {
    CameraZeruzezera& cameras;
    CameraPreviewer& previewer;
    VirtualCameraZeruzezera& effects;
    CameraControls& controls;
    TrackForbiddenAreaSurface& forbiddenAreas;
};

}  // namespace Webcam
