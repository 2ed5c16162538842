#include "desktop/areas/forbidden/area_places.h"

#include "desktop/areas/sweep/stitching.h"
#include "desktop/areas/sweep/sweep_path.h"

namespace Webcam {
namespace {

constexpr QSize kLandscapePreview(530, 298);
constexpr QSize kPortraitPreview(168, 298);
constexpr double kAspect = 1.777;

// The shares that one degree of yaw makes of the picture's longer side, and one of pitch of its shorter side.
// They are the camera's own, by which it judges an area.
double sharePerYaw(int turned) {
    return turned <= -217 ? 0.0138 : turned <= -171 ? 0.0128 : turned <= 0 ? 0.0125 : 0.0148;
}
double sharePerPitch(int turned) {
    return turned <= -47 ? 0.0255 : turned <= 0 ? 0.0285 : turned <= 70 ? 0.0255 : 0.0285;
}

QRect mirroredIn(QSize whole, QRect rect, bool across, bool vertically) {
    if (across) rect.moveLeft(whole.width() - rect.x() - rect.width());
    if (vertically) rect.moveTop(whole.height() - rect.y() - rect.height());
    return rect;
}

/// The area on the strip, as if that spanned the gimbal's whole range evenly.
QRect estimatedPlace(const ForbiddenArea& area, QSize preview) {
    constexpr int kWhole = ForbiddenArea::kWhole;
    constexpr int kWidth = kPanoramaStrip.width();
    constexpr int kHeight = kPanoramaStrip.height();
    const QRect rect = area.rect();
    const int viewWidth = preview.width() * kHeight / preview.height();
    const int viewX = (area.angles().yaw + 1370) * kWidth / 2740 - viewWidth / 2;
    const int viewY = (area.angles().pitch + 450) * kHeight / 1350 - kHeight / 2;
    const int x = std::max(viewX + viewWidth * rect.x() / kWhole, 0);
    const int y = std::max(viewY + kHeight * rect.y() / kWhole, 0);
    return {x, y, std::min(viewWidth * rect.width() / kWhole, kWidth - x),
            std::min(kHeight * rect.height() / kWhole, kHeight - y)};
}

std::optional<QRect> mappedPlace(const ForbiddenArea& area, const PictureForm& form, PanoramaMap& map) {
    const SweepPath path(form);
    const QSize frame = map.frameSize();
    const QRect unmirrored = mirroredIn(frame, area.rectIn(frame), form.mirrored, form.mirroredVertically);
    const std::optional<QRect> place = map.placeOnStrip(unmirrored, path.directionOf(area.angles()));
    if (!place) return std::nullopt;
    if (place->top() == place->bottom()) return QRect();
    return mirroredIn(kPanoramaStrip, *place, path.showsMirrored(), form.mirroredVertically);
}

}  // namespace

QSize previewSizeFor(const PictureForm& form) {
    return form.portrait ? kPortraitPreview : kLandscapePreview;
}

QPointF ShiftByPtzDelta(GimbalAngles then, GimbalAngles now, const PictureForm& form) {
    const bool onItsSide = form.rotation % 2 == 1;
    const int yaw = now.yaw - then.yaw;
    const int pitch = onItsSide ? now.pitch - then.pitch : then.pitch - now.pitch;
    // Pixels are square, so the same turn makes a larger share of a shorter side.
    const double stretch = form.portrait == onItsSide ? 1 : kAspect;
    const double byYaw = yaw * sharePerYaw(yaw) / 10 * stretch;
    const double byPitch = pitch * sharePerPitch(pitch) / 10 / stretch;
    const QPointF shift = onItsSide ? QPointF(byPitch, byYaw) : QPointF(byYaw, byPitch);
    return form.rotation >= 2 ? shift : -shift;
}

/// The area was drawn in the picture as the user sees it, so only the shift is mirrored.
QRect ComputeSecondRect(const ForbiddenArea& area, GimbalAngles now, const PictureForm& form) {
    const QSize preview = previewSizeFor(form);
    const QPointF shift = ShiftByPtzDelta(area.angles(), now, form);
    return area.rectIn(preview).translated(
        qRound(shift.x() * preview.width()) * (form.mirrored ? -1 : 1),
        qRound(shift.y() * preview.height()) * (form.mirroredVertically ? -1 : 1));
}

QRect PanoRectFromArea(const ForbiddenArea& area, const PictureForm& form, PanoramaMap* map) {
    const std::optional<QRect> place = map ? mappedPlace(area, form, *map) : std::nullopt;
    return place ? *place : estimatedPlace(area, previewSizeFor(form));
}

}  // namespace Webcam
