#pragma once

namespace Webcam {

/// Whether the service has a camera for the virtual camera, or could open one. Asks the camera.
[[nodiscard]] bool virtualCameraHasSource();

}  // namespace Webcam
