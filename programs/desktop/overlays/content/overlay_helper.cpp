/*
 * Cleans up numbers, paths and types before they reach an overlay, and works out an item's size
 * from its media. Numbers that aren't finite are replaced first, and the clamps build on one
 * another. Font lookups all end in the program's font folder, with the default font standing in
 * for a missing name. No state is kept; only fitItemToMedia() changes its argument.
 */
#include "desktop/overlays/content/overlay_helper.h"

#include <QMetaEnum>
#include <QUrl>
#include <cmath>

#include "desktop/common/path_helper.h"
#include "desktop/overlays/content/overlay_fonts.h"

namespace Webcam {

double finiteOrZero(double value) {
    return std::isfinite(value) ? value : 0;
}

double clampNonNegative(double value) {
    // The replacement has to come first: std::max would hand a NaN through. Infinity becomes 0 as
    // well, so clampUnit() gives 0 for it and not 1.
    return std::max(finiteOrZero(value), 0.0);
}

double clampUnit(double value) {
    return std::min(clampNonNegative(value), 1.0);
}

namespace OverlayHelper {

QString localFilePath(const QString& pathOrUrl) {
    const QUrl url(pathOrUrl);
    // A URL is percent-decoded on the way, while a plain path is not: "a%20b.png" keeps its "%20".
    return url.isLocalFile() ? url.toLocalFile() : pathOrUrl;
}

QString fontPathForName(const QString& name) {
    const auto isName = [&](const QString& text) { return text.compare(name, Qt::CaseInsensitive) == 0; };
    for (const QString& file : overlayFontFiles())
        if (isName(file) || isName(fontFamilyOfPath(file))) return fontPathForFile(file);
    return defaultFontPath();
}

QString fontPathForFile(const QString& storedPath) {
    // Only the file name of a stored path counts. Its folder is replaced by that of this
    // installation, and whether the file exists is not tested.
    const QString file = fontFileOfPath(storedPath);
    return PathHelper::GetFontDir() + '/' + (file.isEmpty() ? defaultFontFileForLanguage() : file);
}

OverlayKind::Type toOverlayType(int number) {
    // valueToKey() gives null for a number that the enum doesn't have.
    const bool known = QMetaEnum::fromType<OverlayKind::Type>().valueToKey(number);
    return known ? static_cast<OverlayKind::Type>(number) : OverlayKind::Image;
}

double normalizedRotation(double degrees) {
    constexpr double kTurn = 360;
    // fmod keeps the sign, hence the added turn and the second fmod: -450 becomes -90, then 270.
    // For 360 the steps give 0, 360 and again 0.
    return std::fmod(std::fmod(finiteOrZero(degrees), kTurn) + kTurn, kTurn);
}

bool fitItemToMedia(QSize media, QSizeF canvas, OverlayItemData& item) {
    constexpr double kUsualWidth = 240;
    // Also keeps the divisions below from dividing by zero.
    if (media.isEmpty() || canvas.isEmpty()) return false;
    // The item's sizes are fractions of the canvas, while this width is in canvas units. A 400 x
    // 200 picture without a width on a 1200 x 600 canvas gets 240, thus 0.2; its height is 200 *
    // 240 / 400 = 120, thus also 0.2.
    const double width = item.width > 0 ? item.width * canvas.width() : kUsualWidth;
    item.width = static_cast<float>(clampNonNegative(width / canvas.width()));
    item.height =
        static_cast<float>(clampNonNegative(media.height() * width / media.width() / canvas.height()));
    return item.hasSize();
}

}  // namespace OverlayHelper
}  // namespace Webcam
