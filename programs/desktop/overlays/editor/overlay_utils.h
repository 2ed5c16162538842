#pragma once

#include <QRectF>

#include "desktop/overlays/model/overlay_item_data.h"

/// The geometry of the editor on the preview, in pixels from the top left corner of the picture.
namespace Webcam::overlayUtils {

/// No frame is smaller, so that each can be grabbed.
inline constexpr QSizeF kSmallestFrame(24, 28);

/// A box that is turned about its centre.
struct Frame {
    /// Where a point that lies at this offset from the centre of the upright box is after the turn.
    [[nodiscard]] QPointF pointAt(QPointF offset) const;

    QRectF box;
    double rotation = 0;  ///< Degrees, clockwise.
};

/// Turned clockwise about the origin.
[[nodiscard]] QPointF rotated(QPointF point, double degrees);
/// From -180 to 180 degrees.
[[nodiscard]] double signedRotation(double degrees);

/// `place` has the centre as its x and y, and is in fractions of the picture.
[[nodiscard]] QRectF restBox(const QRectF& place, QSizeF picture);
[[nodiscard]] Frame restFrame(const OverlayItemData& item, QSizeF picture);

/// Moves a frame towards the middle until enough of it lies in the picture to grab it again.
[[nodiscard]] Frame clampRotatedRectToVisibleArea(Frame frame, QSizeF picture);

/// What a toolbar must not cover: the item with its handle for turning. It has no width.
[[nodiscard]] QRectF selectionExtent(const OverlayItemData& item, QSizeF picture);
/// The top left corner of a toolbar: above the extent, else below it, else at the picture's top. `host` is
/// the area around the picture that the toolbar may use.
[[nodiscard]] QPointF placeToolbar(QSizeF toolbar, const QRectF& extent, QSizeF picture, const QRectF& host);

}  // namespace Webcam::overlayUtils
