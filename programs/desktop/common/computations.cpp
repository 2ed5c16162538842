#include "desktop/common/computations.h"

#include <QRandomGenerator>
#include <algorithm>
#include <array>

namespace Webcam::Helper {
namespace {

/// The share that one degree makes of the picture's longer side, by yaw, and of its shorter side, by pitch.
/// It changes across the picture: each band of offsets has its own divisor.
struct Axis {
    std::array<float, 3> limits;
    std::array<float, 4> divisors;

    float divisor(float offset) const {
        return divisors[std::lower_bound(limits.begin(), limits.end(), offset) - limits.begin()];
    }
};
constexpr Axis kHorizontal{{-0.3f, -0.22f, 0.0f}, {0.0138f, 0.0128f, 0.0125f, 0.0148f}};
constexpr Axis kVertical{{-0.12f, 0.0f, 0.18f}, {0.0255f, 0.0285f, 0.0255f, 0.0285f}};
constexpr float kAspect = 1.777f;

}  // namespace

qint16 ImagePointToGimbalAngle(qint16 yaw, qint16 pitch, float x, float y, quint8 rotation, bool portrait,
                               qint16& targetYaw, qint16& targetPitch) {
    const auto isAngle = [](qint16 angle) { return angle >= -1800 && angle <= 1800; };
    const auto isInside = [](float position) { return position >= 0 && position <= 1; };
    if (!isAngle(yaw) || !isAngle(pitch)) return -1;
    if (!isInside(x) || !isInside(y)) return -2;

    const bool upright = rotation == 0 || rotation == 2;
    const double sign = rotation < 2 ? 1 : -1;
    const float h = float(sign * (double(upright ? x : y) - 0.5));
    const float v = float(sign * (double(upright ? y : x) - 0.5));
    // Pixels are square, so the same turn makes a larger share of a shorter side.
    const float stretch = portrait == upright ? kAspect : 1;
    const float up = upright ? -1 : 1;
    targetYaw = qint16(yaw + h * 10 / (kHorizontal.divisor(h) * stretch));
    targetPitch = qint16(pitch + up * v * 10 / (kVertical.divisor(v) / stretch));
    return 0;
}

double MapRange(double value, double inMin, double inMax, double outMin, double outMax) {
    return (value - inMin) / (inMax - inMin) * (outMax - outMin) + outMin;
}

QString GenerateRandomString() {
    constexpr char alphabet[] = "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789";
    QString text;
    for (int i = 0; i < 30; ++i)
        text += QLatin1Char(alphabet[QRandomGenerator::system()->bounded(int(sizeof(alphabet) - 1))]);
    return text;
}

QString Get4K30AudioModeTip(bool to4K30, bool kind, int mode) {
    static const std::array<const char*, 3> left[2] = {
        {"4k30_not_support_far_near_mode, switch_liveborad_mode",
         "4k30_not_support_audio_near_mode, switch_liveborad_mode", ""},
        {"4k30_not_support_far_standard_mode, switch_music_mode",
         "4k30_not_support_audio_wide_mode, switch_music_mode",
         "4k30_not_support_audio_focus_mode, switch_music_mode"}};
    static const std::array<const char*, 3> restored[2] = {
        {"res_change_detected, switch_near_mode", "res_change_detected, switch_far_mode", ""},
        {"res_change_detected, switch_standard_mode", "res_change_detected, switch_wide_mode",
         "res_change_detected, switch_focus_mode"}};
    return mode >= 0 && mode < 3 ? (to4K30 ? left : restored)[kind][mode] : "";
}

}  // namespace Webcam::Helper
