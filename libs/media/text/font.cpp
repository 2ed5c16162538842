/*
 * Draws text in two passes over one layout: outlines and underlines first collect in a one-channel
 * coverage mask, which becomes the alpha of a picture filled with the text colour, then glyphs
 * with pictures of their own are blended on top. Measuring uses the same layout, so sizes agree. A
 * font must be opened and given a size before either works, and opening another file takes the
 * size away again.
 */
#include "media/text/font.h"

#include <algorithm>
#include <array>
#include <charconv>

#include <opencv2/core.hpp>
#include <opencv2/imgproc.hpp>

#include "media/text/text_layout.h"

#include FT_OUTLINE_H

namespace media {
namespace {

constexpr int kLargestSize = 4096;
/// In bytes. At the largest size the width of a far longer text would not fit an int.
constexpr std::size_t kLongestText = 16384;
// At four bytes a pixel this is 256 MiB.
constexpr std::int64_t kMostPixels = 8192 * 8192;

/// Where FreeType's spans of one glyph go.
struct GlyphTarget {
    cv::Mat& coverage;
    cv::Point origin;  ///< The pixel above and to the right of the glyph's origin.
};

/// Coverage adds up, so that no seam shows where two letters of a joined script share a pixel.
void addSpans(int y, int count, const FT_Span* spans, void* user) {
    const auto& [coverage, origin] = *static_cast<GlyphTarget*>(user);
    // FreeType's y grows upwards and the rows grow downwards, hence the subtraction. Rows and
    // columns outside the mask are cut off.
    if (origin.y - y < 0 || origin.y - y >= coverage.rows) return;
    std::uint8_t* const row = coverage.ptr(origin.y - y);
    for (const FT_Span* span = spans; span != spans + count; ++span) {
        const int end = std::min(origin.x + span->x + span->len, coverage.cols);
        for (int x = std::max(origin.x + span->x, 0); x < end; ++x)
            row[x] = cv::saturate_cast<std::uint8_t>(row[x] + span->coverage);
    }
}

void addGlyph(const PlacedGlyph& glyph, TextStyle style, cv::Point corner, cv::Mat& coverage) {
    FT_Outline* const outline = glyph.face->outline(glyph.index, style);
    if (!outline) return;
    // A span's x has only 16 bits, so the outline is moved by no more than the fraction of a pixel.
    FT_Outline_Translate(outline, glyph.x % kUnitsPerPixel, glyph.rise);
    // The whole pixels that the outline wasn't moved by go into the origin. At 64 units per pixel,
    // an x of 200 is 3 pixels here and 8 units in the outline.
    GlyphTarget target{coverage,
                       cv::Point(static_cast<int>(glyph.x / kUnitsPerPixel), glyph.baseline - 1) - corner};
    // In direct mode FreeType hands over spans instead of filling a bitmap, so addSpans can add to
    // what earlier glyphs left.
    FT_Raster_Params raster{
        .flags = FT_RASTER_FLAG_AA | FT_RASTER_FLAG_DIRECT, .gray_spans = addSpans, .user = &target};
    FT_Outline_Render(glyph.face->library(), outline, &raster);
}

/// Lays a glyph's own picture over its place in the text.
void addPicture(const cv::Mat& glyph, double opacity, cv::Mat place) {
    // The place is a view into the text's picture, so writing to it changes that picture.
    cv::Mat4b picture;
    const bool shrinks = place.rows < glyph.rows;
    cv::resize(glyph, picture, place.size(), 0, 0, shrinks ? cv::INTER_AREA : cv::INTER_LINEAR);
    place.forEach<cv::Vec4b>([&](cv::Vec4b& pixel, const int* at) {
        // The glyph's colours are already multiplied by its alpha, so opacity scales all four
        // channels alike. The result has straight alpha: 100 with alpha 128 over an opaque 50
        // gives (100 * 255 + 50 * 127) / 255, about 125.
        const cv::Vec4f over = cv::Vec4f(picture(at)) * opacity;
        const float under = pixel[3] * (1 - over[3] / 255);
        const float alpha = over[3] + under;
        // Both are transparent here, and the division below would be by zero.
        if (alpha == 0) return;
        for (int i = 0; i < 3; ++i)
            pixel[i] = cv::saturate_cast<std::uint8_t>((over[i] * 255 + pixel[i] * under) / alpha);
        pixel[3] = cv::saturate_cast<std::uint8_t>(alpha);
    });
}

}  // namespace

TextStyle TextStyle::fromOverlayFontStyle(int style) {
    // The position is the style's number, so the order matters: 5 is bold and underlined.
    constexpr std::array<TextStyle, 8> kStyles{{{},
                                                {.bold = true},
                                                {.italic = true},
                                                {.underline = true},
                                                {.bold = true, .italic = true},
                                                {.bold = true, .underline = true},
                                                {.italic = true, .underline = true},
                                                {.bold = true, .italic = true, .underline = true}}};
    return style >= 0 && style < std::ssize(kStyles) ? kStyles[style] : TextStyle{};
}

TextColor TextColor::parse(std::string_view text) {
    const bool hasAlpha = text.size() == 9;
    if (!text.starts_with('#') || (text.size() != 7 && !hasAlpha)) return {};
    std::uint32_t value = 0;
    const char* const end = text.data() + text.size();
    // Parsing stops at the first character that is no hex digit, so a stray one leaves the pointer
    // short of the end.
    if (std::from_chars(text.data() + 1, end, value, 16).ptr != end) return {};
    // "#FF8000" becomes FF8000FF, so both forms have red in the top byte and alpha in the lowest.
    if (!hasAlpha) value = value << 8 | 0xFF;
    const auto byte = [value](int index) { return static_cast<std::uint8_t>(value >> 8 * index); };
    return {.red = byte(3), .green = byte(2), .blue = byte(1), .alpha = byte(0)};
}

// Defined here because the header only declares FontFace, and unique_ptr needs the whole type to
// delete it.
Font::Font() = default;
Font::~Font() = default;

bool Font::open(const std::string& path) {
    // Until setSize succeeds again, measure and draw refuse. A failed open also loses the former
    // face, while the fallbacks stay.
    size_ = 0;
    face_ = FontFace::open(path, lastError_);
    if (face_ && face_->isColored()) {  // Its file says nothing of lines.
        lastError_ = "the font has only emoji";
        face_ = nullptr;
    }
    return face_ != nullptr;
}

bool Font::openFallback(const std::string& path) {
    size_ = 0;
    auto fallback = FontFace::open(path, lastError_);
    if (!fallback) return false;
    fallbacks_.push_back(std::move(fallback));
    return true;
}

bool Font::setSize(int points) {
    // Stops at the first face that refuses. Some may have changed by then, so the size becomes 0
    // and nothing is drawn with mixed sizes.
    const bool set = face_ && points > 0 && points <= kLargestSize && face_->setSize(points) &&
                     std::ranges::all_of(fallbacks_, [points](auto& face) { return face->setSize(points); });
    size_ = set ? points : 0;
    if (!set) lastError_ = "the font can't take this size";
    return set;
}

std::optional<cv::Size> Font::measure(std::string_view text, TextStyle style) {
    if (!canLayOut(text)) return std::nullopt;
    return layOutText(text, style, *face_, fallbacks_).bounds.size();
}

cv::Mat Font::draw(std::string_view text, TextStyle style, TextColor color) {
    if (!canLayOut(text)) return {};
    const TextLayout layout = layOutText(text, style, *face_, fallbacks_);
    const cv::Rect bounds = layout.bounds;
    // Multiplied in 64 bits, as the product may not fit an int.
    if (bounds.empty() || std::int64_t{bounds.width} * bounds.height > kMostPixels) {
        lastError_ = bounds.empty() ? "the text has no width" : "the text is too large";
        return {};
    }
    cv::Mat coverage = cv::Mat::zeros(bounds.size(), CV_8U);
    for (const PlacedGlyph& glyph : layout.glyphs)
        addGlyph(glyph, style, bounds.tl(), coverage);
    for (const cv::Rect& underline : layout.underlines)
        coverage(underline - bounds.tl()) = 255;

    const double opacity = color.alpha / 255.0;
    cv::Mat picture(bounds.size(), CV_8UC4, cv::Scalar(color.blue, color.green, color.red));
    // Full coverage at alpha 128 gives 128; untouched pixels keep the text colour with alpha 0.
    cv::insertChannel(cv::Mat(coverage * opacity), picture, 3);
    for (const PlacedGlyph& glyph : layout.glyphs) {
        // Only the text colour's alpha affects these glyphs. One without ink has no area to resize
        // to.
        if (const cv::Mat own = glyph.face->picture(glyph.index); !own.empty() && !glyph.ink.empty())
            addPicture(own, opacity, picture(glyph.ink - bounds.tl()));
    }
    return picture;
}

bool Font::canLayOut(std::string_view text) {
    // A size above 0 also implies that face_ is set, which the callers rely on when they
    // dereference it.
    if (size_ > 0 && text.size() <= kLongestText) return true;
    lastError_ = size_ == 0 ? "the font has no size yet" : "the text is too long";
    return false;
}

}  // namespace media
