#pragma once

#include <span>

#include "desktop/overlays/model/overlay_item_data.h"

/// What overlays are called, in the user's language.
namespace Webcam {

/// The most characters of an overlay's text, and of the name of a copy.
inline constexpr int kMaxOverlayContentLength = 50;

/// The text up to that length, and never half a character.
[[nodiscard]] QString cutToContentLength(const QString& text);

/// "image", "video" or "text": a key of the translations and a word of the usage events.
[[nodiscard]] const char* overlayTypeWord(OverlayKind::Type type);

/// Such as "Text 3", with a number above those that the others of its type have.
[[nodiscard]] QString defaultItemName(OverlayKind::Type type, std::span<const OverlayItemData> others);
/// Such as "Logo copy", then "Logo copy 2".
[[nodiscard]] QString copyItemName(const OverlayItemData& source, std::span<const OverlayItemData> others);

}  // namespace Webcam
