#pragma once

#include <QString>

/// The first and the last usage event of a run.
namespace Webcam {

class CameraZeruzezera;

void ReportOpenApp(const CameraZeruzezera& cameras);
/// Nothing without an active camera.
void ReportCloseApp(const CameraZeruzezera& cameras, const QString& closeMethod);

}  // namespace Webcam
