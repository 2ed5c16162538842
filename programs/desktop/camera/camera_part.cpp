#include "desktop/camera/camera_part.h"

namespace Webcam {

void CameraPart::leavePreset(Asker asker) {
    if (asker != Asker::Preset && asker != Asker::Camera) emit presetLeft();
}

void CameraPart::tellAdjusted(Asker asker) {
    if (countsAsAdjustment(asker)) emit adjusted();
}

bool CameraPart::countsAsAdjustment(Asker asker) {
    return asker == Asker::User || asker == Asker::Hotkey || asker == Asker::Preset;
}

}  // namespace Webcam

#include "moc_camera_part.cpp"
