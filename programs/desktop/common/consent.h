#pragma once

#include <QStringList>

/// What the system records of programs that use the camera and the microphone.
namespace Webcam::Helper {

/// Names of the programs that hold a camera now.
QStringList GetAppNameUsingCamera();
/// Whether the user's privacy settings let programs like this one hear the microphone.
bool IsMicrophoneAccessAllowed();
/// The translation key of the text that tells where to allow it.
[[nodiscard]] QString microphoneAccessTip();

}  // namespace Webcam::Helper
