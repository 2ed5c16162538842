#pragma once

#include <QString>

namespace Webcam::Helper {

/// The gimbal's angles, in tenths of a degree, that bring a point of the picture (0 to 1 across it) to the
/// centre. 0 when they are set; -1 for a current angle and -2 for a point out of range.
qint16 ImagePointToGimbalAngle(qint16 yaw, qint16 pitch, float x, float y, quint8 rotation, bool portrait,
                               qint16& targetYaw, qint16& targetPitch);

/// A value's place in one range, carried over to another; not clamped.
double MapRange(double value, double inMin, double inMax, double outMin, double outMax);

/// 30 letters and digits that nobody can guess.
QString GenerateRandomString();

/// Why the camera's audio mode has changed by itself and to what: two translation keys, or nothing. `to4K30`:
/// it had to leave `mode`, because the video mode became 4K at 30 fps; else it has returned to it. `kind` is
/// one of two families of audio modes.
QString Get4K30AudioModeTip(bool to4K30, bool kind, int mode);

}  // namespace Webcam::Helper
