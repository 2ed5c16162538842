/*
 * Filters preset departures by who asked: Asker::User emits presetLeft, Asker::Preset stays
 * silent.
 */
#include "desktop/camera/camera_part.h"

namespace Webcam {

void CameraPart::leavePreset(Asker asker) {
    if (asker != Asker::Preset && asker != Asker::Camera) emit presetLeft();
}

}  // namespace Webcam

#include "moc_camera_part.cpp"
