/*
 * Draws a text into a texture once and keeps it until the text, font, size, colour or style
 * changes. UploadIfNeeded compares the wish with what is shown and redraws through the shared font
 * cache.
 */
#include "service/overlay/layers/text_layer.h"

#include <algorithm>

#include "foundation/log.h"
#include "media/text/font_cache.h"

namespace korva::vcam {

namespace {

/// 0 for a size that is none. Above the limit no font takes it anyway, and it might not fit an int.
int wholePoints(float size) {
    // The fraction is dropped, so 24.2 and 24.7 both give 24 and cause no redraw. NaN fails the
    // comparison and gives 0.
    return size > 0 ? static_cast<int>(std::min(size, 1e6F)) : 0;
}

}  // namespace

bool TextLayer::UploadIfNeeded(const OverlayLayerSettings& settings) {
    Lettering wanted{.text = settings.content,
                     .fontPath = settings.font_path,
                     .size = wholePoints(settings.font_size),
                     .color = settings.font_color,
                     .style = settings.font_style};
    if (shown_ == wanted) return true;
    Clear();
    // Set only after a successful drawing, so a failed one never compares equal.
    if (!wanted.text.empty() && RenderToTexture(wanted)) shown_ = std::move(wanted);
    return shown_.has_value();
}

bool TextLayer::RenderToTexture(const Lettering& lettering) {
    media::Font* const font = fonts_.Get(lettering.fontPath, lettering.size);
    if (!font) return false;
    cv::Mat picture = font->draw(lettering.text, media::TextStyle::fromOverlayFontStyle(lettering.style),
                                 media::TextColor::parse(lettering.color));
    if (picture.empty()) {
        LOG_E() << "TextLayer: TTF_RenderText_Blended_Wrapped failed: " << font->lastError();
        return false;
    }
    // Done before the texture shares the pixels, which must not change afterwards.
    Texture::premultiply(picture);
    texture_.show(picture);
    return true;
}

void TextLayer::Clear() {
    shown_.reset();
    texture_ = {};
}

}  // namespace korva::vcam
