/*
 * Measures a text by fetching the font for a path and size from a cache and asking it for the
 * extent. The cache lives as long as the measurer, so later calls can reuse its fonts.
 */
#include "desktop/overlays/content/text_measurer.h"

#include "foundation/log.h"
#include "media/text/font_cache.h"

namespace Webcam {

TextMeasurer::TextMeasurer() : fonts_(std::make_unique<media::FontCache>()) {}

// Defined here because the header only declares FontCache, and unique_ptr needs the full type to
// delete it.
TextMeasurer::~TextMeasurer() = default;

std::optional<QSize> TextMeasurer::Measure(const QString& text, const QString& fontPath, int points,
                                           int style) {
    // Held until the end, since the font pointer belongs to the cache and is still used for
    // measuring and for its last error.
    const std::lock_guard lock(mutex_);
    media::Font* const font = fonts_->Get(fontPath.toStdString(), points);
    if (!font) return std::nullopt;
    if (const auto size = font->measure(text.toStdString(), media::TextStyle::fromOverlayFontStyle(style)))
        return QSize(size->width, size->height);
    LOG_E() << "TextMeasurer: measuring failed: " << font->lastError();
    return std::nullopt;
}

}  // namespace Webcam
