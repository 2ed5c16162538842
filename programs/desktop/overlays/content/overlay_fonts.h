#pragma once

#include <QStringList>
#include <QVariant>

/// The fonts that come with the program for texts over the picture, and a text's style and colour.
namespace Webcam {

[[nodiscard]] const QStringList& overlayFontFiles();
/// For the font menu: maps with "family", "label" and "path", in the order of the labels.
[[nodiscard]] QVariantList overlayFontCatalog();

/// A font that has the letters of the user interface's present language.
[[nodiscard]] QString defaultFontFileForLanguage();
[[nodiscard]] QString defaultFontPath();
/// What follows the last separator of either kind: the path may have been stored on another system.
[[nodiscard]] QString fontFileOfPath(const QString& path);
/// The file's name without its extension; for an empty path that of the default font.
[[nodiscard]] QString fontFamilyOfPath(const QString& path);

// Styles are values of OverlayFontStyle.
[[nodiscard]] int composeFontStyle(bool bold, bool italic, bool underline);
/// The plain style for a number that is none.
[[nodiscard]] int normalizeFontStyle(int style);

/// "#RRGGBB" for a colour; else the value as text, and `fallback` if that is blank.
[[nodiscard]] QString colorNameFromVariant(const QVariant& value, const QString& fallback);

}  // namespace Webcam
