#pragma once

#include <QSize>

#include "desktop/overlays/model/overlay_item_data.h"

namespace Webcam {

// Each gives 0 for a number that isn't finite.
[[nodiscard]] double finiteOrZero(double value);
[[nodiscard]] double clampNonNegative(double value);
[[nodiscard]] double clampUnit(double value);

/// Small conversions that the overlays' model and operations share.
namespace OverlayHelper {

/// The path of a file URL; any other text as it is.
[[nodiscard]] QString localFilePath(const QString& pathOrUrl);

/// The offered font with this file name or family, in any case of letters; else the default font.
[[nodiscard]] QString fontPathForName(const QString& name);
/// The file of this name in the program's font folder; without a name the default font.
[[nodiscard]] QString fontPathForFile(const QString& storedPath);

/// An unknown number stands for a picture.
[[nodiscard]] OverlayKind::Type toOverlayType(int number);
/// From 0 up to, but not including, 360 degrees.
[[nodiscard]] double normalizedRotation(double degrees);

/// Gives the item the height that its width and the media's shape ask for on this canvas; an item without a
/// width gets the usual one. False, with nothing changed, when a size is unknown.
bool fitItemToMedia(QSize media, QSizeF canvas, OverlayItemData& item);

}  // namespace OverlayHelper
}  // namespace Webcam
