#pragma once

namespace Webcam {

class CameraKorva;

/// The camera's presets: where it looked and how the picture was set up.
class CameraPresets {
public:
    explicit CameraPresets(CameraKorva& camera) : camera_(camera) {}

    /// Loads the list from the project file and the camera, and tells that it changed.
    void ReloadProjectFile(bool keep_thumbnails);
    /// Forgets them all, in the project file too.
    void clear();

private:
    CameraKorva& camera_;
};

}  // namespace Webcam
